import { confirmEmail } from '../accounts'
import type { ServiceStores } from '../serviceStores'
import { actionButton, field, form, redirect, submit } from './forms'
import { html } from './html'
import type { View } from './page'
import type { SiteRoutes, Visit, Visitor } from './routes'

type Dependencies = Pick<ServiceStores, 'accounts' | 'deleteAccount'>

export const accountPages = ({ accounts, deleteAccount }: Dependencies): SiteRoutes => {
  const accountView = ({ account, query }: Visit & Visitor): View => ({
    title: 'Account',
    body: html`
${query.paid === '1' && html`<p class="notice" role="status">Thank you. Your credits are here.</p>`}
<p>You are signed in as <strong>${account.email}</strong>.</p>
<p>You have ${inDollars(account.balanceUsd)} in credits.</p>
${!account.isConfirmed && form('Confirm', [field({ label: 'The code we e-mailed you', name: 'code', value: '' })])}
<h2>Leave</h2>
${actionButton('Sign out here', '/account/sign-out')}
${actionButton('Sign out all computers', '/account/withdraw-keys')}
${actionButton('Delete the account', '/account/delete')}`,
  })
  return {
    'GET /account': accountView,
    'POST /account': (visit) =>
      submit(
        () => {
          confirmEmail(visit.account, visit.fields.code)
          return redirect('/account')
        },
        () => accountView(visit),
      ),
    'POST /account/sign-out': ({ session }) => {
      accounts.sessions.withdraw(session)
      return redirect('/account/sign-in')
    },
    'POST /account/withdraw-keys': ({ account }) => {
      accounts.keys.withdrawAll(account)
      return redirect('/account')
    },
    'POST /account/delete': ({ account }) => {
      deleteAccount(account)
      return redirect('/account/sign-in')
    },
  }
}
export const inDollars = (usd: number) => `$${usd.toFixed(2)}`
