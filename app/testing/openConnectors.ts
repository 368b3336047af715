import { createConnectorsController } from '../main/connections/connectors'
import { createCredentialsController } from '../main/state/credentials/credentials'
import type { ApiDraft, McpDraft } from '../shared/records/connectorDraft'
import { temporaryFolder } from './temporaryFolder'

export const READS = { 'x-velmo-effect': 'read', 'x-velmo-enabled': true }
export const CHANGES = { 'x-velmo-effect': 'write', 'x-velmo-enabled': true }
export const NOT_TICKED = { 'x-velmo-effect': 'write', 'x-velmo-enabled': false }

/** An API with a task list, whose operations `list` and `add` the agent may call. */
export const todoDraft: ApiDraft = {
  api_name: 'Todo',
  api_description: 'My tasks',
  api_base_url: 'https://todo.example/v1',
  api_auth: 'bearer',
  api_auth_param: null,
  api_auth_help: 'In the settings',
  api_spec: {
    paths: {
      '/tasks': {
        get: { operationId: 'list', summary: 'List the tasks', ...READS },
        post: { operationId: 'add', summary: 'Add a task', ...CHANGES },
        delete: { operationId: 'clear', summary: 'Delete all tasks', ...NOT_TICKED },
      },
    },
  },
  api_source_urls: ['https://todo.example/docs'],
  api_source_notes: '',
}
/** An MCP server of whose tools the agent may use `find`. */
export const notesDraft: McpDraft = {
  mcp_server_name: 'Notes',
  mcp_server_description: 'My notes',
  mcp_server_url: 'https://notes.example/mcp',
  mcp_server_auth: 'oauth',
  mcp_server_auth_param: null,
  mcp_server_auth_help: null,
  mcp_server_tools: {
    tools: [
      { name: 'find', description: 'Find a note', ...READS },
      { name: 'drop', description: 'Delete a note', ...NOT_TICKED },
    ],
  },
  mcp_server_protocol_version: '2025-06-18',
}

type Dependencies = Parameters<typeof createConnectorsController>[0]
type Changes = Partial<Omit<Dependencies, 'projects'>> & {
  projects?: Partial<Dependencies['projects']>
}

/**
 * Opens the connections of a user, with real files and requests. The user is signed out, unless a test says what the
 * service answers.
 */
export const openConnectors = async ({ projects, ...changes }: Changes = {}) => {
  const { userDataPath = await temporaryFolder() } = changes
  const log: unknown[][] = []
  const debug = (...line: unknown[]) => log.push(line)
  const secretBox = { encrypt: btoa, decrypt: atob }
  const credentials = createCredentialsController({ userDataPath, debug, secretBox })
  const connectors = createConnectorsController({
    userDataPath,
    credentials,
    projects: {
      readConnectors: notSignedIn,
      readProjectConnector: notSignedIn,
      replaceProjectMcpTools: notSignedIn,
      ...projects,
    },
    openExternal: async () => {},
    appVersion: '1.2.3',
    debug,
    ...changes,
  })
  return { ...connectors, credentials, log, userDataPath }
}
const notSignedIn = async () => ({ ok: false, error: 'Not signed in.' }) as const
