import { hostOf } from '../../../../shared/address'
import { unlessAborted } from '../../../platform/unlessAborted'
import type { Debug } from '../../../state/debugLog'
import type { ConnectorsFile } from '../../saved/connectorsFile'
import { discover } from './discovery'
import { createSavedRegistrations } from './savedRegistrations'
import { signIn } from './signIn'
import { type SignInError, signInError } from './signInError'
import { revoke } from './tokens'

type Dependencies = {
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
export const createServerSignIn = ({ file, openExternal, debug }: Dependencies) => {
  const { clientFor, forgetClient } = createSavedRegistrations({ file })

  const signInAt = async ({ url, name, signal }: Request) => {
    const server = await discover(url)
    if (!server) {
      throw signInError('this server does not ask for a sign-in - it takes a key, or none')
    }
    const client = await clientFor(server)
    const options = { openExternal, signal, serverName: name || hostOf(url) }
    return signIn(server, client, options).catch(async (error) => {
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
