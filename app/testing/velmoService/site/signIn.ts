import type { Account, Accounts } from '../accounts'
import { html } from './html'
import { page, redirect } from './page'
import type { OpenRoutes, Visit } from './routes'

const SESSION_SECONDS = 14 * 24 * 3600
const CODE_SECONDS = 300

type Dependencies = {
  accounts: Accounts
  signUp: (email: string, fields: { password: string }) => { account: Account }
}

export const signInRoutes = ({ accounts, signUp }: Dependencies): OpenRoutes => {
  const finish = ({ query }: Visit, account: Account) => {
    const session = `velmo_session=${accounts.sessions.issue(account)}; Path=/; HttpOnly; SameSite=Lax; Max-Age=${SESSION_SECONDS}`
    if (!query.desktop) return redirect(query.next ?? '/account', [session])
    const code = `velmo_desktop_code=${accounts.signInCodes.issue(account)}; Path=/api/auth/desktop/exchange; HttpOnly; SameSite=Strict; Max-Age=${CODE_SECONDS}`
    return redirect('/account/desktop-done', [session, code])
  }
  const signInPage = (visit: Visit, fault?: string) =>
    page({
      title: 'Sign in',
      status: fault ? 422 : 200,
      body: html`${fault && html`<p role="alert">${fault}</p>`}
<form method="post">
<label>E-mail <input name="email" type="email" required autofocus value="${visit.fields.email}"></label>
<label>Password <input name="password" type="password" required></label>
<button>Sign in</button>
</form>`,
    })
  return {
    'GET /account/sign-in': (visit) => signInPage(visit),
    'POST /account/sign-in': (visit) => {
      const { email, password } = visit.fields
      const account = accounts.find(email)
      return account && account.password === password
        ? finish(visit, account)
        : signInPage(visit, 'That e-mail and password do not belong together.')
    },
    'GET /account/sign-up': (visit) => signInPage(visit),
    'POST /account/sign-up': (visit) => {
      const { email = '', password = '' } = visit.fields
      if (accounts.find(email)) return signInPage(visit, 'There is an account with this e-mail.')
      return finish(visit, signUp(email, { password }).account)
    },
    'GET /account/desktop-done': () =>
      page({ title: 'Signed in', body: html`<p>Go back to VelmoLink.</p>` }),
  }
}
