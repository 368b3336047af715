import type { VelmoProjects } from '../projects/velmoProjects'
import type { Credentials } from '../state/credentials/credentials'
import type { Debug } from '../state/debugLog'
import { createCalls } from './calls/calls'
import { createTrials } from './calls/trials'
import { type Account, createConnectionLists } from './connectionLists/connectionLists'
import { createEditableDefinition } from './connectionLists/editableDefinition'
import { createRunConnections } from './connectionLists/runConnections'
import { createSavedSignIns } from './mcp/savedSignIns'
import { createServerHeaders } from './mcp/serverHeaders'
import { createServerSignIn } from './mcp/signIn/serverSignIn'
import { createSavedToolLists } from './mcp/tools/savedToolLists'
import { createToolLists } from './mcp/tools/toolLists'
import { createConnectorsFile } from './saved/connectorsFile'
import { createGrants } from './saved/grants'
import { createPersonalConnections } from './saved/personalConnections'
import { createSavedKeys } from './saved/savedKeys'

export { connectionHosts } from './connection/address'
export { needsKey } from './connection/auth'
export { personalApi, personalMcp } from './connection/connectionRecords'
export { resolveConnection, resolveOperation } from './connection/findConnection'
export { apiArgsSchema } from './connection/inputs/apiArgsSchema'
export { tryOperation } from './connection/inputs/operationInputs'
export { validateArgs } from './connection/inputs/validateArgs'
export { apiOperations } from './connection/operations/apiOperations'
export { MAX_RESULT_CHARS } from './forModels/answerText'
export { indexText, plannerText, schemasText } from './forModels/promptBlocks'
export { mcpResultText } from './mcp/tools/mcpResultText'
export { opHash } from './saved/opHash'
export { httpResultText } from './webApi/httpResultText'
export { buildApiRequest } from './webApi/request/buildApiRequest'
export { requestPreview } from './webApi/request/requestPreview'
export { sendHttp } from './webApi/sendHttp'

export type Connectors = ReturnType<typeof createConnectorsController>
type Dependencies = {
  userDataPath: string
  credentials: Credentials
  projects: Pick<
    VelmoProjects,
    'readConnectors' | 'readProjectConnector' | 'replaceProjectMcpTools'
  >
  /** Shows an address in the user's own browser. */
  openExternal: (address: string) => Promise<unknown>
  appVersion: string
  /** As Node names it. */
  platform?: string
  debug?: Debug
}

/** The web APIs and MCP servers that the agent can call: the user's own, and those of the account's projects. */
export const createConnectorsController = ({
  userDataPath,
  credentials,
  projects,
  openExternal,
  appVersion,
  platform = process.platform,
  debug,
}: Dependencies) => {
  const file = createConnectorsFile({ userDataPath, debug })
  const keys = createSavedKeys({ credentials })
  const lists = createConnectionLists({ file, keys, platform })
  const { inScope, listAll } = lists

  const signIns = createSavedSignIns({ credentials, keys, debug })
  const { saveSignIn, signOut, forgetKey } = signIns
  const { headersFor } = createServerHeaders({ signIns, keys, debug })
  const toolLists = createToolLists({ appVersion })
  const calls = createCalls({ userDataPath, keys, headersFor, appVersion, debug })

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
    ...createPersonalConnections({ file, forgetKey, debug }),
    ...createGrants({ file, debug }),
    inScope,
    listAll,
    ...createRunConnections({ ...projects, lists, debug }),
    hasKey: keys.hasKey,
    saveKey: keys.saveKey,
    saveKeyByRef,
    fetchMcpTools: toolLists.fetchMcpTools,
    signIn: createServerSignIn({ file, openExternal, debug }),
    saveSignIn,
    signOut,
    ...createSavedToolLists({ ...toolLists, lists, keys, headersFor, projects, debug }),
    ...createEditableDefinition({ ...projects, file, lists }),
    ...calls,
    ...createTrials({ ...calls, debug }),
    paths: { storePath: file.path },
  }
}
