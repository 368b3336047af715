import type { Credentials } from '../state/credentials'
import type { Debug } from '../state/debugLog'
import { type Account, createConnectionLists } from './lists/connectionLists'
import { createEditableDefinition, type ReadProjectConnector } from './lists/editableDefinition'
import { createRunConnections, type ReadConnectors } from './lists/runConnections'
import { createConnectionKeys } from './saved/connectionKeys'
import { createConnectorsFile } from './saved/connectorsFile'
import { createGrants } from './saved/grants'
import { createPersonalConnections } from './saved/personalConnections'

export { connectionHosts } from './address'
export { needsKey } from './auth'
export { personalApi, personalMcp } from './connectionRecords'
export { resolveConnection, resolveOperation } from './findConnection'
export { validateArgs } from './validateArgs'
export { apiArgsSchema } from './webApi/apiArgsSchema'
export { apiOperations } from './webApi/apiOperations'

export type Connectors = ReturnType<typeof createConnectorsController>
type Dependencies = {
  userDataPath: string
  credentials: Pick<Credentials, 'saveApiKey' | 'apiKeyFor' | 'remove'>
  projects: { readConnectors: ReadConnectors; readProjectConnector: ReadProjectConnector }
  /** Tells an MCP server that a sign-in is over. */
  revokeSignIn: (owner: string, connection: { ref: string }) => Promise<unknown>
  /** As Node names it. */
  platform?: string
  debug?: Debug
}

/** The web APIs and MCP servers that the agent can call: the user's own, and those of the account's projects. */
export const createConnectorsController = ({
  userDataPath,
  credentials,
  projects,
  revokeSignIn,
  platform = process.platform,
  debug,
}: Dependencies) => {
  const file = createConnectorsFile({ userDataPath, debug })
  const keys = createConnectionKeys({ credentials })
  const lists = createConnectionLists({ file, keys, platform })
  const { inScope, listAll } = lists

  /** Where the key may go is read from the connection as it is saved. */
  const saveKeyByRef = async ({
    ref,
    secret,
    ...account
  }: Account & { ref: string; secret: string }) => {
    const connection = (await listAll(account)).find((known) => known.ref === ref)
    if (!connection) throw new Error('That connection is no longer available.')
    return keys.saveKey(account.owner, connection, secret)
  }

  return {
    ...createPersonalConnections({ file, credentials, revokeSignIn, debug }),
    ...createGrants({ file, debug }),
    inScope,
    listAll,
    ...createRunConnections({ ...projects, lists, debug }),
    ...keys,
    saveKeyByRef,
    ...createEditableDefinition({ ...projects, file, lists }),
    paths: { storePath: file.path },
  }
}
