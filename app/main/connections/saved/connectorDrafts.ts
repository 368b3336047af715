import { ownServerUrl } from '../../../shared/address'
import { changeTexts } from '../../../shared/changeTexts'
import { asRecord } from '../../../shared/isRecord'
import {
  type ApiDraft,
  ApiDraftSchema,
  type McpDraft,
  McpDraftSchema,
} from '../../../shared/records/connectorDraft'
import { newRecordId } from '../../state/recordId'
import { apiEntry, mcpEntry, personalApi } from '../connection/connectionRecords'
import { keysInAddress, lacksKey, shownAddress } from '../connection/keysInAddress'
import { enabledToolOperations } from '../connection/operations/toolOperations'
import type { SavedApi, SavedMcp } from './connectorsContent'

/** An API as it is saved first, and how many operations the agent may call. Fails when something is missing. */
export const apiFromDraft = (draft: Partial<ApiDraft>) => {
  const api = ApiDraftSchema.parse(draft)
  const baseUrl = ownServerUrl(api.api_base_url)
  if (!baseUrl || !isWhole(baseUrl) || hasKeyInQuery(baseUrl)) {
    throw new Error('api_base_url_invalid')
  }
  const entry: SavedApi = {
    id: newRecordId('papi'),
    ...described(apiEntry(api)),
    base_url: baseUrl,
    spec: withShownServers(api.api_spec),
    source_urls: api.api_source_urls,
    notes: api.api_source_notes || null,
    at: Date.now(),
  }
  const { ops } = personalApi(entry)
  if (ops.length === 0) throw new Error('connectors: at least one operation must be ticked')
  return { entry, ops: ops.length }
}

/** What is saved of an MCP server as its card describes it, and how many tools it has. */
export const mcpFromDraft = (draft: Partial<McpDraft>) => {
  const server = McpDraftSchema.parse(draft)
  const address = ownServerUrl(server.mcp_server_url)
  if (!address || !isWhole(address)) throw new Error('mcp_server_url_invalid')
  const entry: SavedMcp = {
    id: newRecordId('pmcp'),
    ...described(mcpEntry(server)),
    url: new URL(server.mcp_server_url).href,
    tools: server.mcp_server_tools.tools,
    protocol_version: server.mcp_server_protocol_version,
    at: Date.now(),
  }
  const tools = enabledToolOperations(entry.tools).length
  if (tools === 0) throw new Error('connectors: at least one tool must be ticked')
  return { entry, tools }
}

/** Whether a server can be asked at an address: with a login in it, or only the mask of a key, it cannot. */
const isWhole = (address: string) => {
  const { username, password } = new URL(address)
  return username === '' && password === '' && !lacksKey(address)
}

/** Calls have queries of their own, so the key would never be sent. */
const hasKeyInQuery = (address: string) => {
  const { origin, search } = new URL(address)
  return keysInAddress(origin + search).length > 0
}

/** A definition repeats the address of its API, perhaps with a key. No call reads it there. */
const withShownServers = (spec: unknown) => {
  const { servers } = asRecord(spec)
  return servers ? { ...asRecord(spec), servers: changeTexts(servers, shownAddress) } : spec
}

const described = (entry: ReturnType<typeof apiEntry | typeof mcpEntry>) => {
  const name = entry.name.trim()
  const description = entry.description?.trim()
  if (!name || !description) {
    throw new Error('connectors: a name and a description are required')
  }
  const { auth, auth_param, auth_help } = entry
  return { name, description, auth, auth_param: auth_param || null, auth_help: auth_help || null }
}

/** All of a saved API, as the connection card shows it. */
export const draftFromApi = (api: SavedApi): ApiDraft =>
  ApiDraftSchema.parse({
    api_name: api.name,
    api_description: api.description,
    api_base_url: api.base_url,
    api_auth: api.auth,
    api_auth_param: api.auth_param,
    api_auth_help: api.auth_help,
    api_spec: api.spec,
    api_source_urls: api.source_urls,
    api_source_notes: api.notes,
  })

export const draftFromMcp = (server: SavedMcp): McpDraft =>
  McpDraftSchema.parse({
    mcp_server_name: server.name,
    mcp_server_description: server.description,
    mcp_server_url: server.url,
    mcp_server_auth: server.auth,
    mcp_server_auth_param: server.auth_param,
    mcp_server_auth_help: server.auth_help,
    mcp_server_tools: { tools: server.tools },
    mcp_server_protocol_version: server.protocol_version,
  })
