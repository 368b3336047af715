import { z } from 'zod'
import { wholeListOf } from '../lists'

// What a definition leaves out counts as empty.
const text = z.string().catch('')
const textOrNull = z.string().nullable().catch(null)
const auth = z.string().catch('none')

/** The definition of a web API, as the connection card edits it and the service keeps it. */
export const ApiDraftSchema = z.object({
  api_name: text,
  api_description: text,
  api_base_url: text,
  api_auth: auth,
  api_auth_param: textOrNull,
  api_auth_help: textOrNull,
  /** An OpenAPI document. It also says what the agent may do. */
  api_spec: z.unknown().optional(),
  api_source_urls: wholeListOf(z.string()).catch([]),
  api_source_notes: text,
})
export type ApiDraft = Omit<z.infer<typeof ApiDraftSchema>, 'api_source_notes'> & {
  /** The service is told of none as null. */
  api_source_notes: string | null
}

/** What the service has drafted from the documentation of an API. */
export const DraftedApiSchema = ApiDraftSchema.extend({
  api_spec: z.looseObject({}),
  /** An API with several addresses takes a connection for each. These are the ones after the first. */
  more: wholeListOf(ApiDraftSchema.pick({ api_name: true, api_spec: true })).catch([]),
  /** "import" when the API has published the definition itself. */
  source: text,
  /** The pages from which the definition was drafted. */
  read: z.array(z.unknown()).catch([]),
  /** What the model was not sure about. */
  questions: wholeListOf(z.string()).catch([]),
})
export type DraftedApi = z.infer<typeof DraftedApiSchema>

/** The definition of an MCP server, as the connection card edits it and the service keeps it. */
export const McpDraftSchema = z.object({
  mcp_server_name: text,
  mcp_server_description: text,
  mcp_server_url: text,
  mcp_server_auth: auth,
  mcp_server_auth_param: textOrNull,
  mcp_server_auth_help: textOrNull,
  /** All tools of the server. Each says whether the agent may use it. */
  mcp_server_tools: z.looseObject({ tools: z.array(z.unknown()).catch([]) }).catch({ tools: [] }),
  mcp_server_protocol_version: text,
})
export type McpDraft = z.infer<typeof McpDraftSchema>

export type ConnectorDefinition = { type: 'api'; def: ApiDraft } | { type: 'mcp'; def: McpDraft }
