import type { Account } from '../accounts'
import { type Answer, refuse } from '../http'
import type { ServiceStores } from '../serviceStores'
import { field, form, MIN_PASSWORD_CHARS, redirect, submit } from './forms'
import { html } from './html'
import type { View } from './page'
import type { OpenRoutes, Visit } from './routes'

const SESSION_SECONDS = 14 * 24 * 3600
const CODE_SECONDS = 300

export const signInPages = ({ accounts, signUp }: Pick<ServiceStores, 'accounts' | 'signUp'>) => {
  /** A program that sees the page where this leads finds its code in the cookies of the window. */
  const enter = (account: Account, { query }: Visit): Answer => {
    const session = `velmo_session=${accounts.sessions.issue(account)}`
    const cookies = [`${session}; Path=/; HttpOnly; SameSite=Lax; Max-Age=${SESSION_SECONDS}`]
    if (query.desktop !== '1') return redirect('/account', cookies)
    const code = `velmo_desktop_code=${accounts.signInCodes.issue(account)}`
    const path = '/api/auth/desktop/exchange'
    cookies.push(`${code}; Path=${path}; HttpOnly; SameSite=Strict; Max-Age=${CODE_SECONDS}`)
    return redirect('/account/desktop-done', cookies)
  }
  /** After a refusal, the password has to be typed again. */
  const credentials = ({ fields: { email } }: Visit) => [
    field({ label: 'E-mail', name: 'email', type: 'email', value: email, hasFocus: !email }),
    field({ label: 'Password', name: 'password', type: 'password', value: '', hasFocus: !!email }),
  ]
  /** What a form says in its address goes on to the other one. */
  const search = ({ query }: Visit) => `?${new URLSearchParams(query)}`
  const signInView = (visit: Visit): View => ({
    title: 'Sign in',
    body: html`${form('Sign in', credentials(visit))}
<p>New here? <a href="/account/sign-up${search(visit)}">Create an account</a></p>`,
  })
  const signUpView = (visit: Visit): View => ({
    title: 'Create an account',
    body: html`${form('Create an account', credentials(visit))}
<p>You have one? <a href="/account/sign-in${search(visit)}">Sign in</a></p>`,
  })

  const routes: OpenRoutes = {
    'GET /account/sign-in': signInView,
    'POST /account/sign-in': (visit) =>
      submit(
        () => {
          const { email, password } = visit.fields
          const account = accounts.find(email)
          const isRight = account && account.password === password
          return isRight ? enter(account, visit) : refuse(403, 'login_wrong')
        },
        () => signInView(visit),
      ),
    'GET /account/sign-up': signUpView,
    'POST /account/sign-up': (visit) =>
      submit(
        () => {
          const { email = '', password = '' } = visit.fields
          if (!email.includes('@')) refuse(400, 'email_invalid')
          if (password.length < MIN_PASSWORD_CHARS) refuse(400, 'password_too_short')
          if (accounts.find(email)) refuse(409, 'email_taken')
          return enter(signUp(email, { password }).account, visit)
        },
        () => signUpView(visit),
      ),
    'GET /account/desktop-done': () => ({
      title: 'You are signed in',
      body: html`<p>Go back to VelmoLink.</p>`,
    }),
    'GET /welcome/*': ({ ids: [welcome] }) => {
      const account = accounts.welcomes.find(welcome) ?? refuse(404, 'page_not_found')
      account.isWelcomed = true
      return { title: 'Welcome to VelmoLink', body: html`<p>You can close this page.</p>` }
    },
  }
  return routes
}
