import { type Answer, refuse, type ServiceRequest, wasRefused } from '../http'
import { findRoute } from '../routes'
import type { ServiceStores } from '../serviceStores'
import { createAccountApi } from './account'
import { connectionRoutes } from './connections'
import { diagnosticsRoutes } from './diagnostics'
import { askModel } from './models'
import { projectRoutes } from './projects'
import type { ApiRoutes } from './routes'
import { runRoutes } from './runs'
import { scheduleRoutes } from './schedules'
import { skillRoutes } from './skills'

type Dependencies = {
  stores: ServiceStores
  /** The site's address. */
  address: string
  modelsAddress: string
}

/** What programs ask of the service, each with the key of its account. */
export const createApi = ({ stores, address, modelsAddress }: Dependencies) => {
  const { keys } = stores.accounts
  const { routes: accountRoutes, exchangeCode } = createAccountApi({ ...stores, address })
  const routes: ApiRoutes = {
    ...accountRoutes,
    ...projectRoutes(stores),
    ...skillRoutes(stores),
    ...connectionRoutes(stores),
    ...runRoutes(stores),
    ...scheduleRoutes(stores),
    ...diagnosticsRoutes,
  }

  const answer = async (request: ServiceRequest) => {
    if (request.path === '/api/auth/desktop/exchange') return { json: exchangeCode(request) }
    const apiKey = readKey(request)
    const account = keys.find(apiKey) ?? refuse(401, 'unauthorized')
    if (request.path.startsWith('/v1/')) return askModel(modelsAddress, account, request)
    const { handler, ids } = findRoute(routes, request) ?? refuse(404, 'not_found')
    return { json: await handler({ account, apiKey, ids, body: request.body }) }
  }
  return (request: ServiceRequest): Promise<Answer> =>
    answer(request).catch((error) => {
      if (!wasRefused(error)) throw error
      return { status: error.status, json: { error: error.message } }
    })
}
const readKey = ({ headers }: ServiceRequest) =>
  String(headers['x-api-key'] ?? headers.authorization?.replace('Bearer ', ''))
