import type { Account } from '../accounts'
import type { Answer, ReceivedRequest } from '../http'
import type { Routes } from '../routes'

export type Visit = Pick<ReceivedRequest, 'query'> & {
  /** From the path. */
  ids: string[]
  /** What the form says. */
  fields: Partial<Record<string, string>>
}
/** For everybody. */
export type OpenRoutes = Routes<(visit: Visit) => Answer>
/** For those who are signed in. */
export type SiteRoutes = Routes<(visit: Visit & { account: Account; session: string }) => Answer>
