import type { Json } from '../../modelService/request'
import type { Account } from '../accounts'
import type { Routes } from '../routes'

export type Call = {
  account: Account
  /** That the program signed in with. */
  apiKey: string
  /** From the path. */
  ids: string[]
  body: Json
}
/** Each answers what it gives back as JSON. */
export type ApiRoutes = Routes<(call: Call) => object>
