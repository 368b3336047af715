import type { Credentials } from '../state/credentials'
import type { Debug } from '../state/debugLog'
import { createConnectionKeys } from './connectionKeys'
import { createConnectionLists } from './connectionLists'
import { createConnectorsFile } from './saved/connectorsFile'
import { createGrants } from './saved/grants'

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
  credentials: Pick<Credentials, 'saveApiKey' | 'readApiKey' | 'apiKeyFor' | 'remove'>
  /** As Node names it. */
  platform?: string
  debug?: Debug
}

/** The web APIs and MCP servers that the agent can call: the user's own, and those of the account's projects. */
export const createConnectorsController = ({
  userDataPath,
  credentials,
  platform = process.platform,
  debug,
}: Dependencies) => {
  const file = createConnectorsFile({ userDataPath, debug })
  const keys = createConnectionKeys({ credentials })
  const { inScope, listAll } = createConnectionLists({ file, keys, platform })
  return {
    ...createGrants({ file, debug }),
    inScope,
    listAll,
    ...keys,
    paths: { storePath: file.path },
  }
}
