import { type Answer, readCookie, refuse, type ServiceRequest, wasRefused } from '../http'
import { findRoute } from '../routes'
import type { ServiceStores } from '../serviceStores'
import { accountPages } from './account'
import { createCredits } from './credits'
import { redirect, sentenceFor } from './forms'
import { html } from './html'
import { itemPages } from './items'
import { type View, writePage } from './page'
import { projectPages } from './projects'
import type { SiteRoutes, Visit } from './routes'
import { runPages } from './runs'
import { signInPages } from './signIn'

type Dependencies = { stores: ServiceStores; address: string; checkoutAddress: string }

/** The service's web pages, and the checkout that they send a buyer of credits to. */
export const createSite = ({ stores, address, checkoutAddress }: Dependencies) => {
  const credits = createCredits({ address, checkoutAddress })
  const openRoutes = signInPages(stores)
  const siteRoutes: SiteRoutes = {
    ...accountPages(stores),
    ...credits.routes,
    ...runPages(stores),
    ...itemPages(stores),
    ...projectPages(stores),
  }

  const answerVisitor = (request: ServiceRequest) => {
    const open = findRoute(openRoutes, request)
    if (open) return open.handler(visitOf(request, open.ids))
    const session = readCookie(request, 'velmo_session') ?? ''
    const account = stores.accounts.sessions.find(session)
    if (!account) return redirect(`/account/sign-in?${new URLSearchParams(request.query)}`)
    const { handler, ids } = findRoute(siteRoutes, request) ?? refuse(404, 'page_not_found')
    const shown = handler({ ...visitOf(request, ids), account, session })
    return 'title' in shown ? { ...shown, body: html`${NAVIGATION}${shown.body}` } : shown
  }
  const answerBuyer = (request: ServiceRequest) => {
    const { checkoutRoutes } = credits
    const { handler, ids } = findRoute(checkoutRoutes, request) ?? refuse(404, 'page_not_found')
    return handler(visitOf(request, ids))
  }
  return { answerVisitor: asPages(answerVisitor), answerBuyer: asPages(answerBuyer) }
}

const visitOf = ({ query, body }: ServiceRequest, ids: string[]): Visit => ({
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
  (answer: (request: ServiceRequest) => View | Answer) =>
  (request: ServiceRequest): Answer => {
    const write = (shown: View | Answer) => ('title' in shown ? writePage(shown, request) : shown)
    try {
      return write(answer(request))
    } catch (error) {
      if (!wasRefused(error)) throw error
      const { message, status } = error
      return write({ title: 'Not here', body: html`<p>${sentenceFor(message)}</p>`, status })
    }
  }
