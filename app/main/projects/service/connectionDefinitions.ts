import { z } from 'zod'
import { asRecord } from '../../../shared/isRecord'
import { listOf } from '../../../shared/lists'
import type { DraftRequest } from '../../../shared/records/connections'
import { DraftedApiSchema } from '../../../shared/records/connectorDraft'
import type { AskService } from '../../account/askService'
import { createLostAnswers } from '../../account/lostAnswers'
import { failed } from '../../account/serviceCall'
import { findCachedProject } from '../projectNames'
import type { Project, ProjectsFile } from '../projectsCache'
import type { ProjectsSync } from './projectsSync'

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

type Dependencies = Pick<ProjectsSync, 'syncAnew'> & {
  ask: AskService
  cache: Pick<ProjectsFile, 'load'>
}

/** What the service keeps of the web APIs and MCP servers that projects offer. */
export const createConnectionDefinitions = ({ ask, cache, syncAnew }: Dependencies) => ({
  ...createNewDefinitions({ ask, cache, syncAnew }),

  /** Leaves out those that the account may not use. */
  readConnectors: ({ api_ids = [], mcp_server_ids = [] }: Wanted) =>
    ask(DefinitionsSchema, 'POST', '/api/connectors/read', { api_ids, mcp_server_ids }),

  draftConnector: (request: Required<DraftRequest>) =>
    ask(DraftSchema, 'POST', '/api/connectors/draft', request, { timeoutMs: DRAFT_TIMEOUT_MS }),

  replaceProjectMcpTools: (id: string, list: ToolList) =>
    ask(OneMcpSchema, 'PUT', `${routeOfConnection('mcp', id)}/tools`, list),

  /** Answers the whole definition, and only to those who may edit it. */
  readProjectConnector: (kind: Kind, id: string) =>
    ask(ROW_SCHEMAS[kind], 'GET', routeOfConnection(kind, id)),

  updateProjectConnector: (kind: Kind, id: string, changes: object) =>
    ask(ROW_SCHEMAS[kind], 'PUT', routeOfConnection(kind, id), changes),
})

const createNewDefinitions = ({ ask, cache, syncAnew }: Dependencies) => {
  const lostAnswers = createLostAnswers()
  /** Where an earlier try may have saved it, `find` looks in the project for what the review has approved. */
  const createIn =
    <Answer extends object>(
      list: 'apis' | 'mcp-servers',
      answer: z.ZodType<Answer>,
      find: (project: Project, definition: object) => Answer | undefined,
    ) =>
    (projectId: string, definition: object) =>
      lostAnswers.makeOnce<{ ok: true } & Answer>(JSON.stringify([projectId, definition]), {
        find: async () => {
          const synced = await syncAnew()
          if (!synced.ok) return synced
          const project = findCachedProject(await cache.load(), projectId)
          const found = project && find(project, definition)
          return found ? { ok: true, ...found } : null
        },
        make: () => ask(answer, 'POST', `${routeOfProject(projectId)}/${list}`, definition),
        underReview: UNDER_REVIEW,
      })

  return {
    createProjectApi: createIn('apis', OneApiSchema, ({ apis }, definition) => {
      const api = apis.find(isOf(definition, API_FIELDS))
      return api && { api }
    }),
    createProjectMcp: createIn('mcp-servers', OneMcpSchema, ({ mcp_servers }, definition) => {
      const server = mcp_servers.find(isOf(definition, MCP_FIELDS))
      return server && { mcp_server: server }
    }),
  }
}

const UNDER_REVIEW = failed('VelmoLink is still checking this connection. Try again in a minute.')

/** The fields of a project's list by which a connection is recognised: no two would have all of them alike. */
const API_FIELDS = ['api_name', 'api_description', 'api_base_url']
const MCP_FIELDS = ['mcp_server_name', 'mcp_server_description', 'mcp_server_url']
const isOf = (definition: object, fields: string[]) => (listed: object) =>
  fields.every((field) => asRecord(listed)[field] === asRecord(definition)[field])

type Wanted = { api_ids?: string[]; mcp_server_ids?: string[] }

const routeOfProject = (projectId: string) => `/api/projects/${encodeURIComponent(projectId)}`
const routeOfConnection = (kind: Kind, id: string) =>
  `/api/${kind === 'api' ? 'apis' : 'mcp-servers'}/${encodeURIComponent(id)}`
