import { hostOf } from '../../../../shared/address'
import { unlessAborted } from '../../../../shared/unlessAborted'
import type { Debug } from '../../../state/debugLog'
import type { ConnectorsFile } from '../../saved/connectorsFile'
import type { FurtherAccess } from '../furtherAccess'
import { discover } from './discovery'
import { createSavedRegistrations } from './savedRegistrations'
import { signIn } from './signIn'
import { type SignInError, signInError } from './signInError'
import { revoke } from './tokens'

type Dependencies = {
  /** All that a sign-in to a server has to allow. */
  scopeFor: FurtherAccess['scopeFor']
  file: Pick<ConnectorsFile, 'readClients' | 'changeClients'>
  openExternal: (address: string) => Promise<unknown>
  debug?: Debug
}
type Request = {
  url: string
  /** What the browser's last page calls the server. */
  name: string
  /** Cancels the sign-in. */
  signal?: AbortSignal
}

/** Signs the user in to MCP servers of which nothing but the address is known. Nothing of it is saved. */
export const createServerSignIn = ({ file, scopeFor, openExternal, debug }: Dependencies) => {
  const { findClient, registerAt, forgetClient } = createSavedRegistrations({ file })

  const signInAt = async ({ url, name, signal }: Request) => {
    const found = await discover(url)
    if (!found) {
      throw signInError('this server does not ask for a sign-in - it takes a key, or none')
    }
    const server = { ...found, scope: scopeFor(url, found.scope) }
    const options = {
      registerAt: (redirectUri: string) => registerAt(server, redirectUri),
      openExternal,
      signal,
      serverName: name || hostOf(url),
    }
    return signIn(server, await findClient(server), options).catch(async (error) => {
      // The service may no longer know the program, and would refuse each further sign-in.
      if (!error.cancelled) await forgetClient(server)
      throw error
    })
  }

  return async (request: Request) => {
    const { url, signal } = request
    const host = hostOf(url)
    const signingIn = signInAt(request)
    try {
      const record = await unlessAborted(signal, signingIn)
      const { expiresAt, refreshToken } = record
      const details = { expires: expiresAt !== null, renews: refreshToken !== null }
      debug?.('connectors.signedIn', { host, ...details })
      return record
    } catch (thrown) {
      // Its tokens may still come. Nobody would use them, but they would stay good.
      signingIn.then(revoke, () => {})
      const error = signal?.aborted
        ? signInError('the sign-in was cancelled', { cancelled: true })
        : (thrown as SignInError)
      debug?.('connectors.signInFailed', { host, cancelled: error.cancelled === true })
      throw error
    }
  }
}
