import { hostOf, ownServerUrl } from '../../../shared/address'
import { shortSummary, textOf } from '../../../shared/definitions'
import { isRecord } from '../../../shared/isRecord'
import { plainLine, qualifiedName } from '../../projects/projectNames'
import type { ApiSummary, McpSummary } from '../../projects/projectsCache'
import type { ApiConnection, ConnectionBase, McpConnection, OperationSummary } from './connection'
import { enabledApiOperations } from './operations/apiOperations'
import { enabledToolOperations } from './operations/toolOperations'

/** What connections of every origin say of themselves. */
type Entry = {
  id: string
  name: string
  description?: string | null
  auth?: string | null
  auth_param?: string | null
  auth_help?: string | null
}
/** The user's own connections, as they are saved. */
type PersonalApi = Entry & { base_url: string; spec: unknown }
type PersonalMcp = Entry & { url: string; tools: unknown }

type Place = Pick<ConnectionBase, 'key' | 'access' | 'projectId'>

export const personalApi = (entry: PersonalApi): ApiConnection => {
  const base = connectionBase(entry, entry.base_url, ownPlace(entry))
  return {
    ...base,
    kind: 'api',
    baseUrl: entry.base_url,
    ops: enabledApiOperations(entry.spec, base),
  }
}

export const personalMcp = (entry: PersonalMcp): McpConnection => ({
  ...connectionBase(entry, entry.url, ownPlace(entry)),
  kind: 'mcp',
  url: entry.url,
  ops: enabledToolOperations(entry.tools),
})

export const OWN_LABEL = 'My connections'

const ownPlace = ({ id, name }: Entry) => ({
  key: qualifiedName(OWN_LABEL, name),
  ref: id,
  access: 'personal',
  projectId: null,
})

/** What an API says of itself, in the names of the service and its cards. */
export const apiEntry = (api: Omit<ApiSummary, 'api_id'>) => ({
  name: api.api_name,
  description: api.api_description,
  base_url: textOf(api.api_base_url),
  auth: api.api_auth,
  auth_param: api.api_auth_param,
  auth_help: api.api_auth_help,
})
export const mcpEntry = (server: Omit<McpSummary, 'mcp_server_id'>) => ({
  name: server.mcp_server_name,
  description: server.mcp_server_description,
  url: textOf(server.mcp_server_url),
  auth: server.mcp_server_auth,
  auth_param: server.mcp_server_auth_param,
  auth_help: server.mcp_server_auth_help,
})

/**
 * A connection of a project, before its operations are read from the service. Other accounts may have written it,
 * so nothing in it is sure to be of its type.
 */
export const fromApiSummary = (
  api: ApiSummary,
  project: Place,
): ApiConnection<OperationSummary> => {
  const entry = { id: api.api_id, ...apiEntry(api) }
  const { base_url: baseUrl } = entry
  return {
    ...connectionBase(entry, baseUrl, { ...project, ref: `api:${entry.id}` }),
    kind: 'api',
    baseUrl,
    ops: summariesIn(api.operations).map((operation) => ({
      ...summaryOf(operation),
      baseUrl: ownServerUrl(operation.base_url),
    })),
  }
}

export const fromMcpSummary = (
  server: McpSummary,
  project: Place,
): McpConnection<OperationSummary> => {
  const entry = { id: server.mcp_server_id, ...mcpEntry(server) }
  const { url } = entry
  return {
    ...connectionBase(entry, url, { ...project, ref: `mcp:${entry.id}` }),
    kind: 'mcp',
    url,
    ops: summariesIn(server.tools).map(summaryOf),
  }
}

type Summary = { id: string; [member: string]: unknown }

/** The operations in a list, but for those without an id, which could not be asked for. */
const summariesIn = (list: unknown) =>
  Array.isArray(list)
    ? list.filter((item): item is Summary => isRecord(item) && textOf(item.id) !== '')
    : []

const summaryOf = ({ id, summary, effect }: Summary) => ({
  id: plainLine(id),
  summary: shortSummary(summary),
  effect: textOf(effect) || 'write',
})

const connectionBase = (
  { id, name, description, auth, auth_param, auth_help }: Entry,
  address: string,
  place: Place & Pick<ConnectionBase, 'ref'>,
): ConnectionBase => ({
  ...place,
  id,
  name: plainLine(textOf(name)),
  description: textOf(description),
  host: hostOf(address),
  auth: textOf(auth) || 'none',
  authParam: textOf(auth_param) || null,
  authHelp: textOf(auth_help) || null,
})
