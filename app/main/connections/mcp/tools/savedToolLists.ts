import { takesKey } from '../../../../shared/definitions'
import { asRecord } from '../../../../shared/isRecord'
import type { RefetchedTools, ToolList } from '../../../../shared/records/toolList'
import type { VelmoProjects } from '../../../projects/velmoProjects'
import type { Debug } from '../../../state/debugLog'
import { type Auth, needsKey } from '../../connection/auth'
import type { McpConnection, OperationSummary } from '../../connection/connection'
import {
  type AccountScope,
  type ConnectionLists,
  findByRef,
} from '../../connectionLists/connectionLists'
import type { SavedKeys } from '../../saved/savedKeys'
import type { ServerHeaders } from '../serverHeaders'
import type { ToolLists } from './toolLists'
import { toolSnapshots } from './toolSnapshots'

type Dependencies = {
  lists: Pick<ConnectionLists, 'listAll'>
  keys: Pick<SavedKeys, 'readKey'>
  headersFor: ServerHeaders['headersFor']
  toolLists: ToolLists
  projects: Pick<VelmoProjects, 'readProjectConnector' | 'replaceProjectMcpTools'>
  debug?: Debug
}
type Server = McpConnection<OperationSummary>
type OfConnection = AccountScope & { ref: string }

/** Asks saved MCP servers for their tools, with the key or sign-in that the user has saved for them. */
export const createSavedToolLists = ({
  lists,
  keys,
  headersFor,
  toolLists,
  projects,
  debug,
}: Dependencies) => {
  const findServer = async ({ ref, ...account }: OfConnection) => {
    const known = await findByRef(lists, account, ref)
    return known?.kind === 'mcp' ? known : null
  }

  const listTools = async (owner: string, server: Server, previous: unknown): Promise<ToolList> => {
    const { url, auth } = server
    const key = await keys.readKey(owner, server, url)
    if (needsKey(server) && !key) {
      const error = auth === 'oauth' ? 'Sign in first.' : 'Add your key first.'
      return { ok: false, kind: 'auth', needsKey: true, error }
    }
    return toolLists.listMcpTools({ url, headers: headersFor(owner, server, key), previous })
  }

  /**
   * The user may have changed the address on the card to `url`. Another server gets nothing that was saved. The same one
   * gets the saved key in the way that they have chosen there. Whoever is sent nothing may ask for a sign-in by now.
   */
  const fetchToolsFor = async ({
    previous,
    url,
    auth = '',
    authParam = null,
    ...wanted
  }: OfConnection & { previous: unknown; url?: string } & Partial<Auth>): Promise<ToolList> => {
    const server = await findServer(wanted)
    if (!server) return { ok: false, error: 'That MCP server is no longer available.' }
    const isElsewhere = url !== undefined && url !== server.url
    const asked = takesKey(auth) ? { ...server, auth, authParam } : server
    if (!isElsewhere && needsKey(asked)) return listTools(wanted.owner, asked, previous)
    const open = { auth: 'none', authParam: null, key: null }
    return toolLists.fetchMcpTools({ url: url ?? server.url, ...open, previous })
  }

  /** Reads the tools of a project's server, with those that are switched off: they must not come back as new ones. */
  const readTools = async ({ id }: Server) => {
    const definition = await projects.readProjectConnector('mcp', id)
    if (definition.ok) {
      return { ok: true as const, tools: asRecord(definition.row.mcp_server_tools).tools }
    }
    const error = 'That MCP server could not be read from VelmoLink just now.'
    return { ok: false as const, error, status: definition.status }
  }
  /** Gives a project the present tools of its server. */
  const refetchProjectTools = async (wanted: OfConnection): Promise<RefetchedTools> => {
    const server = await findServer(wanted)
    if (!server || server.access === 'personal') {
      return { ok: false, error: 'That MCP server is no longer in a project you can open.' }
    }
    const before = await readTools(server)
    if (!before.ok) return before
    const list = await listTools(wanted.owner, server, before.tools)
    if (!list.ok) return { ...list, ...(list.kind === 'auth' && { needsKey: true }) }
    // The server may take minutes, and its author may have switched a tool off by then.
    const now = await readTools(server)
    if (!now.ok) return now

    const { protocolVersion } = list
    const tools = toolSnapshots(list.tools, now.tools)
    const answer = await projects.replaceProjectMcpTools(server.id, {
      tools,
      protocol_version: protocolVersion,
    })
    debug?.('connectors.refetched', { ok: answer.ok, tools: tools.length })
    if (answer.ok) return { ok: true, tools: tools.length }
    return { ...answer, error: answer.error || 'VelmoLink did not take the new list.' }
  }

  return { fetchToolsFor, refetchProjectTools }
}
