import type { Credentials } from '../../state/credentials'
import { connectionHosts } from '../address'
import { needsKey } from '../auth'
import type { ListedConnection } from '../connection'

type Dependencies = { credentials: Pick<Credentials, 'saveApiKey' | 'apiKeyFor'> }
export type ConnectionKeys = ReturnType<typeof createConnectionKeys>

/** The users' keys for connections. They lie in the vault, which gives them out for the connection's hosts only. */
export const createConnectionKeys = ({ credentials }: Dependencies) => ({
  /** Whether it can be called: it needs no key, or the user has saved one or signed in. */
  hasKey: async (owner: string, connection: Pick<ListedConnection, 'auth' | 'ref'>) =>
    !needsKey(connection) || (await credentials.apiKeyFor(owner, connection.ref)) !== null,

  saveKey: (owner: string, connection: ListedConnection, secret: string) =>
    credentials.saveApiKey(owner, {
      ref: connection.ref,
      hosts: connectionHosts(connection),
      label: connection.name,
      secret,
    }),
})
