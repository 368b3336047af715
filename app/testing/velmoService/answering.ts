import type { Accounts } from './accounts'
import type { AccountApi } from './api/account'
import type { ApiRoutes } from './api/routes'
import { type Answer, isRefusal, type ReceivedRequest, readCookie, refuse } from './http'
import { askModel } from './models'
import { findRoute } from './routes'
import { redirect } from './site/page'
import type { OpenRoutes, SiteRoutes } from './site/routes'

type Dependencies = {
  accounts: Accounts
  modelsAddress: string
  exchangeCode: AccountApi['exchangeCode']
  apiRoutes: ApiRoutes
  openRoutes: OpenRoutes
  siteRoutes: SiteRoutes
}

/** Finds out who asks, and hands the request to what answers it. */
export const createAnswering = (dependencies: Dependencies) => {
  const { accounts, modelsAddress, exchangeCode, apiRoutes, openRoutes, siteRoutes } = dependencies

  const answerProgram = async (request: ReceivedRequest): Promise<Answer> => {
    if (request.path === '/api/auth/desktop/exchange') return { json: exchangeCode(request) }
    const { authorization, 'x-api-key': key = authorization?.replace('Bearer ', '') } =
      request.headers
    const apiKey = String(key)
    const account = accounts.keys.find(apiKey) ?? refuse(401, 'unauthorized')
    if (request.path.startsWith('/v1/')) return askModel(modelsAddress, account, request)
    const { handler, ids } = findRoute(apiRoutes, request) ?? refuse(404, 'not_found')
    return { json: await handler({ account, apiKey, ids, body: request.body }) }
  }

  const answerBrowser = (request: ReceivedRequest): Answer => {
    const { query } = request
    const fields = request.body as Partial<Record<string, string>>
    const open = findRoute(openRoutes, request)
    if (open) return open.handler({ query, fields, ids: open.ids })
    const session = readCookie(request, 'velmo_session')
    const account = accounts.sessions.find(session)
    if (!account) return redirect('/account/sign-in')
    const { handler, ids } = findRoute(siteRoutes, request) ?? refuse(404, 'not_found')
    return handler({ query, fields, ids, account, session: String(session) })
  }

  return async (request: ReceivedRequest): Promise<Answer> => {
    try {
      const isProgram = /^\/(?:api|v1)\//.test(request.path)
      return isProgram ? await answerProgram(request) : answerBrowser(request)
    } catch (error) {
      if (isRefusal(error)) return { status: error.status, json: { error: error.message } }
      console.error(error)
      return { status: 500 }
    }
  }
}
