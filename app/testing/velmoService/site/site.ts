import { type Answer, isRefusal, type ReceivedRequest, readCookie, refuse } from '../http'
import { findRoute } from '../routes'
import type { Stores } from '../stores'
import { accountRoutes } from './account'
import { createCredits } from './credits'
import { redirect, sentenceFor } from './forms'
import { html } from './html'
import { itemRoutes } from './items'
import { type View, writePage } from './page'
import { projectRoutes } from './projects'
import type { SiteRoutes, Visit } from './routes'
import { runRoutes } from './runs'
import { signInRoutes } from './signIn'

type Dependencies = { stores: Stores; address: string; checkoutAddress: string }

/** The service's web pages, and the checkout that they send a buyer of credits to. */
export const createSite = ({ stores, address, checkoutAddress }: Dependencies) => {
  const credits = createCredits({ address, checkoutAddress })
  const openRoutes = signInRoutes(stores)
  const siteRoutes: SiteRoutes = {
    ...accountRoutes(stores),
    ...credits.routes,
    ...runRoutes(stores),
    ...itemRoutes(stores),
    ...projectRoutes(stores),
  }

  const answerVisitor = (request: ReceivedRequest) => {
    const open = findRoute(openRoutes, request)
    if (open) return open.handler(visitOf(request, open.ids))
    const session = readCookie(request, 'velmo_session') ?? ''
    const account = stores.accounts.sessions.find(session)
    if (!account) return redirect(`/account/sign-in?${new URLSearchParams(request.query)}`)
    const { handler, ids } = findRoute(siteRoutes, request) ?? refuse(404, 'page_not_found')
    const shown = handler({ ...visitOf(request, ids), account, session })
    return 'title' in shown ? { ...shown, body: html`${NAVIGATION}${shown.body}` } : shown
  }
  const answerBuyer = (request: ReceivedRequest) => {
    const { checkoutRoutes } = credits
    const { handler, ids } = findRoute(checkoutRoutes, request) ?? refuse(404, 'page_not_found')
    return handler(visitOf(request, ids))
  }
  return { answerVisitor: asPages(answerVisitor), answerBuyer: asPages(answerBuyer) }
}

const visitOf = ({ query, body }: ReceivedRequest, ids: string[]): Visit => ({
  query,
  ids,
  fields: body as Visit['fields'],
})

const NAVIGATION = html`<nav>
<a href="/account">Account</a>
<a href="/account/billing">Credits</a>
<a href="/account/runs">Run history</a>
<a href="/projects">Projects</a>
</nav>`

const asPages =
  (answer: (request: ReceivedRequest) => View | Answer) =>
  (request: ReceivedRequest): Answer => {
    const write = (shown: View | Answer) => ('title' in shown ? writePage(shown, request) : shown)
    try {
      return write(answer(request))
    } catch (error) {
      if (!isRefusal(error)) throw error
      const { message, status } = error
      return write({ title: 'Not here', body: html`<p>${sentenceFor(message)}</p>`, status })
    }
  }
