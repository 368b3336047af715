import { hostOf } from '../../../shared/address'
import type { Credentials } from '../../state/credentials/credentials'
import { clearHosts, connectionHosts, isInClear } from '../connection/address'
import { type Auth, copiedKey, needsKey } from '../connection/auth'
import type { ListedConnection } from '../connection/connection'

type Dependencies = { credentials: Pick<Credentials, 'saveApiKey' | 'apiKeyFor' | 'readApiKey'> }
type Keyed = Pick<Auth, 'auth'> & Pick<ListedConnection, 'ref'>
export type SavedKeys = ReturnType<typeof createSavedKeys>

/** The users' keys for connections. They lie in the vault, which gives them out for the connection's hosts only. */
export const createSavedKeys = ({ credentials }: Dependencies) => ({
  /**
   * Whether a connection can be called: it needs no key, or the user has saved one or signed in. With a `host`, that has
   * to be for this host: the author of a connection may have moved it since.
   */
  hasKey: async (owner: string, connection: Keyed, host?: string) => {
    if (!needsKey(connection)) return true
    const key = await credentials.apiKeyFor(owner, connection.ref)
    if (key?.kind !== kindFor(connection)) return false
    return !host || key.connector?.hosts.includes(host) === true
  },

  /**
   * The key for an address, or what a sign-in has left. Null where it was not saved for that host, or only for an
   * encrypted way there.
   */
  readKey: async (owner: string, connection: Keyed & Auth, address: string) => {
    if (!needsKey(connection)) return null
    const key = await credentials
      .readApiKey(owner, connection.ref, hostOf(address), kindFor(connection), isInClear(address))
      .catch(() => null)
    return copiedKey(connection, key ?? '') || null
  },

  /** Without `hosts` it is for all that the connection calls. */
  saveKey: (owner: string, connection: ListedConnection, secret: string, hosts?: string[]) =>
    credentials.saveApiKey(owner, {
      ref: connection.ref,
      hosts: connectionHosts(connection).filter((host) => hosts?.includes(host) ?? true),
      clearHosts: clearHosts(connection),
      label: connection.name,
      secret,
    }),
})

/** A connection may have changed since its key was saved: what a sign-in has left must not be sent as one. */
const kindFor = ({ auth }: Keyed) => (auth === 'oauth' ? 'oauth' : 'apiKey')
