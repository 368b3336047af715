import type { ServiceFailure } from '../../shared/records/serviceFailure'
import { unlessAborted } from '../../shared/unlessAborted'
import type { Debug } from '../state/debugLog'
import type { AccountChanges } from './accountChanges'
import type { AccountState } from './accountState'
import { type CallApi, NOT_REACHED, REVOKE_ROUTE } from './serviceCall'

/** The user waits for the service meanwhile, and nobody else can sign in. */
const REVOKE_TIMEOUT_MS = 15_000

type Dependencies = {
  callApi: CallApi
  changes: Pick<AccountChanges, 'inOrder'>
  state: Pick<AccountState, 'signOut'>
  debug: Debug
}

/** Signs the user out, whether the service can be told or not. */
export const createSignOut = ({ callApi, changes, state, debug }: Dependencies) => {
  /** Fires when the program ends, which waits for no service. */
  const end = new AbortController()
  let signingOut: Promise<unknown> | null = null

  const revokeKey = async () => {
    const revoked = callApi('POST', REVOKE_ROUTE, undefined, { timeoutMs: REVOKE_TIMEOUT_MS })
    const answer = await unlessAborted(end.signal, revoked).catch((): ServiceFailure => NOT_REACHED)
    if (answer.ok || answer.status) debug('velmoAuth.keyRevoked', {})
    else if (answer.transport) debug('velmoAuth.keyRevokeFailed', { error: answer.error })
  }
  return {
    signOut: () => {
      const signedOut = changes.inOrder(async () => {
        await revokeKey()
        await state.signOut('user')
        return { ok: true } as const
      })
      const noteEnd = () => {
        signingOut = null
      }
      signingOut = signedOut.then(noteEnd, noteEnd)
      return signedOut
    },
    /** To be called when the program ends. Answers when a sign-out that is under way is done, or null without one. */
    endSignOut: () => {
      // Whoever quits once more waits no longer.
      if (end.signal.aborted) return null
      if (signingOut) end.abort()
      return signingOut
    },
  }
}
