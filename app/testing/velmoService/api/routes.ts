import type { Json } from '../../modelService/request'
import type { Account } from '../accounts'
import type { Routes } from '../routes'

export type Call = {
  account: Account
  /** The key that came with the request. */
  apiKey: string
  /** What stands in the path for each "*" of the route. */
  ids: string[]
  body: Json
}
/** What a handler answers is sent as JSON. */
export type ApiRoutes = Routes<(call: Call) => object>
