import { z } from 'zod'
import { listOf } from '../../../shared/lists'
import type { DraftRequest } from '../../../shared/records/connections'
import { DraftedApiSchema } from '../../../shared/records/connectorDraft'
import type { AskService } from '../../account/askService'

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

type ToolList = { tools: object[]; protocol_version: string }

/** What the service keeps of the web APIs and MCP servers that projects offer. */
export const createConnectionDefinitions = ({ ask }: { ask: AskService }) => ({
  /** Leaves out those that the account may not use. */
  readConnectors: ({ api_ids = [], mcp_server_ids = [] }: Wanted) =>
    ask(DefinitionsSchema, 'POST', '/api/connectors/read', { api_ids, mcp_server_ids }),

  draftConnector: (request: Required<DraftRequest>) =>
    ask(DraftSchema, 'POST', '/api/connectors/draft', request, { timeoutMs: DRAFT_TIMEOUT_MS }),

  createProjectApi: (projectId: string, definition: object) =>
    ask(OneApiSchema, 'POST', `${routeOfProject(projectId)}/apis`, definition),

  createProjectMcp: (projectId: string, definition: object) =>
    ask(OneMcpSchema, 'POST', `${routeOfProject(projectId)}/mcp-servers`, definition),

  replaceProjectMcpTools: (id: string, list: ToolList) =>
    ask(OneMcpSchema, 'PUT', `${routeOfConnection('mcp', id)}/tools`, list),

  /** Answers the whole definition, and only to those who may edit it. */
  readProjectConnector: (kind: Kind, id: string) =>
    ask(ROW_SCHEMAS[kind], 'GET', routeOfConnection(kind, id)),

  updateProjectConnector: (kind: Kind, id: string, changes: object) =>
    ask(ROW_SCHEMAS[kind], 'PUT', routeOfConnection(kind, id), changes),
})
type Wanted = { api_ids?: string[]; mcp_server_ids?: string[] }

const routeOfProject = (projectId: string) => `/api/projects/${encodeURIComponent(projectId)}`
const routeOfConnection = (kind: Kind, id: string) =>
  `/api/${kind === 'api' ? 'apis' : 'mcp-servers'}/${encodeURIComponent(id)}`
