import { z } from 'zod'
import { DraftedApiSchema } from '../../../shared/records/connectorDraft'
import { type AskService, listOf } from './askService'

/** Reading documentation and drafting from it is a model's work. */
const DRAFT_TIMEOUT_MS = 5 * 60_000

// What else a definition holds is for those who call the connection.
const ApiSchema = z.looseObject({ api_id: z.string() })
const McpSchema = z.looseObject({ mcp_server_id: z.string() })

type Kind = 'api' | 'mcp'

const DefinitionsSchema = z.object({ apis: listOf(ApiSchema), mcp_servers: listOf(McpSchema) })
const OneApiSchema = z.object({ api: ApiSchema })
const OneMcpSchema = z.object({ mcp_server: McpSchema })
const ROW_SCHEMAS: Record<Kind, z.ZodType<{ row: Record<string, unknown> }>> = {
  api: OneApiSchema.transform(({ api }) => ({ row: api })),
  mcp: OneMcpSchema.transform(({ mcp_server }) => ({ row: mcp_server })),
}
const DraftSchema = DraftedApiSchema.transform((draft) => ({ draft }))

type DraftRequest = {
  name: string
  urls: string[]
  notes: string
  /** What the user asked to change so far. */
  corrections: string[]
  /** The definition that they are about. */
  previous: object | null
}
type ToolList = { tools: object[]; protocol_version: string }

/** The web APIs and MCP servers that projects offer, as the service keeps them. */
export const createProjectConnections = ({ ask }: { ask: AskService }) => ({
  /** Of those asked for, the ones that the account may use. */
  readConnectors: ({ api_ids = [], mcp_server_ids = [] }: Wanted) =>
    ask(DefinitionsSchema, 'POST', '/api/connectors/read', { api_ids, mcp_server_ids }),

  draftConnector: (request: DraftRequest) =>
    ask(DraftSchema, 'POST', '/api/connectors/draft', request, { timeoutMs: DRAFT_TIMEOUT_MS }),

  createProjectApi: (projectId: string, definition: object) =>
    ask(OneApiSchema, 'POST', `/api/projects/${encodeURIComponent(projectId)}/apis`, definition),

  createProjectMcp: (projectId: string, definition: object) =>
    ask(
      OneMcpSchema,
      'POST',
      `/api/projects/${encodeURIComponent(projectId)}/mcp-servers`,
      definition,
    ),

  replaceProjectMcpTools: (id: string, list: ToolList) =>
    ask(OneMcpSchema, 'PUT', `${routeOf('mcp', id)}/tools`, list),

  /** All of it, for those who may edit it. */
  readProjectConnector: (kind: Kind, id: string) =>
    ask(ROW_SCHEMAS[kind], 'GET', routeOf(kind, id)),

  updateProjectConnector: (kind: Kind, id: string, changes: object) =>
    ask(ROW_SCHEMAS[kind], 'PUT', routeOf(kind, id), changes),
})
type Wanted = { api_ids?: string[]; mcp_server_ids?: string[] }

const routeOf = (kind: Kind, id: string) =>
  `/api/${kind === 'api' ? 'apis' : 'mcp-servers'}/${encodeURIComponent(id)}`
