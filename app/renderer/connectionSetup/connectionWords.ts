import type { SignInAnswer, Trial } from '../../shared/records/connections'

const listFormat = new Intl.ListFormat('en-GB')
/** "A", "A and B", "A, B and C" */
export const namesText = (names: string[]) => listFormat.format(names)

/** The hosts that a key goes to. */
export const hostsText = (hosts: string[]) => namesText(hosts.filter(Boolean)) || 'this service'

/** What a field for a key says while it is empty. `help` is where the user gets the key. */
export const keyPlaceholder = (help: string | null) =>
  help ? `Where to get it: ${help}` : 'Paste your key'

/** Why a sign-in has failed. Empty where the user has cancelled it. */
export const signInErrorText = ({ cancelled, error }: Extract<SignInAnswer, { ok: false }>) =>
  cancelled ? '' : `Couldn't sign in: ${error}`

/** How an API is sent its key. Empty where it takes none. */
export const keyHowLabel = (auth: string, param: string | null) => {
  if (auth === 'bearer') return 'sent as a bearer token'
  if (!param) return ''
  if (auth === 'header') return `sent in the ${param} header`
  if (auth === 'query') return `sent as ${param} in the address`
  return auth === 'body' ? `sent as ${param} in the request body` : ''
}

/** What to check where a service that is sent no key has refused a call. */
export const OPEN_ACCESS = 'address, and whether it needs a key'

/** What became of "Try it". Where the service has refused the call, `access` is what the user has to check. */
export const trialText = (trial: Trial, access: string) => {
  const { ok, status, error, instead } = trial
  if (ok) return `It works: ${triedLabel(trial)} answered${status ? ` ${status}` : ''}.`
  return status
    ? `${triedLabel(trial)} answered ${status}${instead ? ` with ${instead}` : ''} - check the ${access}.`
    : error || "It didn't work."
}

/** The operation with which a connection was tried, and what it was given. */
export const triedLabel = ({ operation = '', inputs = {} }: Trial) => {
  const shown = Object.entries(inputs).map(([name, value]) => {
    const text = typeof value === 'string' ? value : JSON.stringify(value)
    return `${name} ${text}`
  })
  return shown.length > 0 ? `${operation} (${shown.join(', ')})` : operation
}
