import { allThrough, type HttpClient } from '../platform/httpClient'
import type { VelmoProjects } from '../projects/velmoProjects'
import type { Credentials } from '../state/credentials/credentials'
import type { Debug } from '../state/debugLog'
import { createCalls } from './calls/calls'
import { createTrials } from './calls/trials'
import {
  type AccountScope,
  createConnectionLists,
  findByRef,
} from './connectionLists/connectionLists'
import { createEditableDefinition } from './connectionLists/editableDefinition'
import { createRunConnections } from './connectionLists/runConnections'
import { createFurtherAccess } from './mcp/furtherAccess'
import { createSavedSignIns } from './mcp/savedSignIns'
import { createServerHeaders } from './mcp/serverHeaders'
import { createServerSignIn } from './mcp/signIn/serverSignIn'
import { createSavedToolLists } from './mcp/tools/savedToolLists'
import { createToolLists } from './mcp/tools/toolLists'
import { createConnectorsFile } from './saved/connectorsFile'
import { createGrants } from './saved/grants'
import { createPersonalConnections } from './saved/personalConnections'
import { createSavedKeys } from './saved/savedKeys'

export const CONNECTION_GONE = {
  ok: false,
  error: 'That connection is no longer available.',
} as const

/** The author of a connection may have changed it while the user looked for their key. */
const CALLS_ANOTHER =
  'This connection calls another address by now. Look at it again before you add your key.'

export type Connectors = ReturnType<typeof createConnectorsController>
type Dependencies = HttpClient & {
  userDataPath: string
  credentials: Pick<
    Credentials,
    'secretBox' | 'seals' | 'saveApiKey' | 'readApiKey' | 'apiKeyFor' | 'replaceApiKey' | 'remove'
  >
  projects: Pick<
    VelmoProjects,
    'readConnectors' | 'readProjectConnector' | 'replaceProjectMcpTools'
  >
  /** Shows an address in the user's own browser. */
  openExternal?: (address: string) => Promise<unknown>
  appVersion?: string
  /** The operating system, as Node names it. */
  platform?: string
  debug?: Debug
}

const noBrowser = async () => {
  throw new Error('there is none')
}

/** The web APIs and MCP servers that the agent can call: the user's own, and those of the account's projects. */
export const createConnectorsController = ({
  userDataPath,
  credentials,
  projects,
  openExternal = noBrowser,
  appVersion = '0',
  platform = process.platform,
  fetchImpl,
  debug,
}: Dependencies) => {
  const { seals, secretBox } = credentials
  const file = createConnectorsFile({ userDataPath, secretBox, debug })
  const keys = createSavedKeys({ credentials })
  const grants = createGrants({ file, seals, debug })
  const lists = createConnectionLists({ file, keys, platform })
  const runConnections = createRunConnections({ lists, projects, debug })
  const signIns = createSavedSignIns({ credentials, debug })
  const personal = createPersonalConnections({
    file,
    seals,
    unlock: async () => secretBox.unlock?.(),
    forgetKey: signIns.forgetKey,
    debug,
  })
  const { headersFor } = createServerHeaders({ signIns, keys, debug })
  const { scopeFor, endIfNotEnough } = createFurtherAccess({ signIns })
  const toolLists = createToolLists({ appVersion })
  const savedToolLists = createSavedToolLists({
    lists,
    keys,
    headersFor,
    toolLists,
    projects,
    debug,
  })
  const calls = createCalls({
    userDataPath,
    keys,
    headersFor,
    endIfNotEnough,
    appVersion,
    debug,
  })
  const trials = createTrials({ call: calls.call, keys, debug })

  /** Saves a key for the hosts that the connection calls, but only for those that its user was told of. */
  const saveKeyByRef = async ({
    ref,
    secret,
    hosts,
    ...account
  }: AccountScope & { ref: string; secret: string; hosts?: string[] }) => {
    const find = () => findByRef(lists, account, ref)
    const connection = await find()
    if (!connection) throw new Error(CONNECTION_GONE.error)
    // An API whose operations have addresses of their own may have none itself.
    const [mainHost = ''] = connection.hosts
    if (hosts && !hosts.includes(mainHost)) throw new Error(CALLS_ANOTHER)
    const saved = await keys.saveKey(account.owner, connection, secret, hosts)
    if (await find()) return saved
    // The user has removed it while the keyring asked for its password. Nothing else would remove the key.
    await signIns.forgetKey(account.owner, ref)
    throw new Error(CONNECTION_GONE.error)
  }

  const connectors = {
    listPersonal: personal.listPersonal,
    savePersonalApi: personal.savePersonalApi,
    savePersonalMcp: personal.savePersonalMcp,
    removePersonal: personal.removePersonal,
    isAsSaved: personal.isAsSaved,
    sealOld: personal.sealOld,
    hideOldKeys: file.hideOldKeys,

    hasKey: keys.hasKey,
    saveKey: keys.saveKey,
    saveKeyByRef,
    signIn: createServerSignIn({ file, scopeFor, openExternal, debug }),
    saveSignIn: signIns.saveSignIn,
    signOut: signIns.signOut,

    listGrants: grants.listGrants,
    isGranted: grants.isGranted,
    grant: grants.grant,
    revoke: grants.revoke,

    inScope: lists.inScope,
    listAll: lists.listAll,
    forRun: runConnections.forRun,
    stillThere: runConnections.stillThere,
    connectionByRef: runConnections.connectionByRef,
    editableDefinition: createEditableDefinition({ file, lists, projects }),

    fetchMcpTools: toolLists.fetchMcpTools,
    fetchToolsFor: savedToolLists.fetchToolsFor,
    refetchProjectTools: savedToolLists.refetchProjectTools,

    call: calls.call,
    preview: calls.preview,
    tryDraft: trials.tryDraft,
    tryConnection: trials.tryConnection,

    hold: file.hold,
    letGo: file.letGo,
    paths: { storePath: file.path },
  }
  return allThrough(connectors, { fetchImpl })
}
