import type { Account } from '../accounts'
import type { Answer, ServiceRequest } from '../http'
import type { Routes } from '../routes'
import type { View } from './page'

export type Visit = Pick<ServiceRequest, 'query'> & {
  /** What stands in the path for each "*" of the route. */
  ids: string[]
  /** What the form says. */
  fields: Record<string, string>
}
export type Visitor = { account: Account; session: string }

/** Pages for everybody. */
export type OpenRoutes = Routes<(visit: Visit) => View | Answer>
/** Pages for those who are signed in. */
export type SiteRoutes = Routes<(visit: Visit & Visitor) => View | Answer>
