import { AsyncLocalStorage } from 'node:async_hooks'
import { aroundCalls } from '../../shared/aroundCalls'

/** What sends the requests of a script. Without one, as in the program itself, the system's `fetch` does. */
export type HttpClient = { fetchImpl?: typeof fetch }
const clients = new AsyncLocalStorage<typeof fetch>()

/** The client of the operation that goes on. */
export const presentFetch = () => clients.getStore() ?? globalThis.fetch

/** Has all requests of an operation go through such a client, and those of whatever it calls. */
export const sendThrough = <Result>({ fetchImpl }: HttpClient, operation: () => Result) =>
  fetchImpl ? clients.run(fetchImpl, operation) : operation()

/** Has all operations of a part go through such a client. A part that is made in one of them keeps the client. */
export const allThrough = <Part extends object>(
  part: Part,
  { fetchImpl = clients.getStore() }: HttpClient,
) => {
  if (!fetchImpl) return part
  return aroundCalls(part, ({ operation, given }) => clients.run(fetchImpl, operation, ...given))
}
