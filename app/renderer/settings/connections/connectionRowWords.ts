import { takesKey } from '../../../shared/definitions'
import type { ConnectionRow, Trial } from '../../../shared/records/connections'
import type { RefetchedTools } from '../../../shared/records/toolList'
import { OPEN_ACCESS, trialText } from '../../connectionSetup/connectionWords'
import { counted } from '../../look/counted'

/** Whether this user can use a connection now, and with what. */
export const connectionAccess = ({ auth, hasKey }: Pick<ConnectionRow, 'auth' | 'hasKey'>) => {
  if (auth === 'oauth') {
    return hasKey
      ? ({ by: 'signIn', tone: 'success', text: 'signed in' } as const)
      : ({ by: 'signIn', tone: 'warning', text: 'sign in needed' } as const)
  }
  if (!takesKey(auth)) return { by: null, tone: 'dim', text: 'no key needed' } as const
  return hasKey
    ? ({ by: 'key', tone: 'success', text: 'key saved' } as const)
    : ({ by: 'key', tone: 'warning', text: 'needs your key' } as const)
}

export const countOfOperations = ({ ops }: Pick<ConnectionRow, 'ops'>) =>
  `${counted(ops.length, 'thing')} it can do`

const isSignIn = ({ auth }: Pick<ConnectionRow, 'auth'>) => auth === 'oauth'
const needsKeyText = (connection: Pick<ConnectionRow, 'auth'>) => {
  if (isSignIn(connection)) return 'Sign in first.'
  return takesKey(connection.auth) ? 'Add the key first.' : ADDRESS_LACKS_KEY
}
const ADDRESS_LACKS_KEY =
  'The key in its address cannot be read. Unlock your keyring, or connect it again.'

/** What became of "Try it" with a connection that is saved, and may still lack its key. */
export const savedTrialText = (trial: Trial, connection: Pick<ConnectionRow, 'auth'>) =>
  trial.needsKey ? needsKeyText(connection) : trialText(trial, toCheck(connection))
const toCheck = (connection: Pick<ConnectionRow, 'auth'>) => {
  if (isSignIn(connection)) return 'sign-in'
  return takesKey(connection.auth) ? 'key' : OPEN_ACCESS
}

/** What became of "Re-fetch tools". */
export const refetchText = (
  answer: RefetchedTools,
  connection: Pick<ConnectionRow, 'auth' | 'hasKey'>,
) => {
  if (answer.ok) {
    return `Fetched ${counted(answer.tools, 'tool')}. Velmo uses the new list once the AI review approves it.`
  }
  // A server also says so when it refuses the key that it was sent.
  const isMissing = answer.needsKey && (isSignIn(connection) || !connection.hasKey)
  return isMissing
    ? needsKeyText(connection)
    : `Couldn't fetch the tools: ${answer.error || 'unknown error'}`
}
