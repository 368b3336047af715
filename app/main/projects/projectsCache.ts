/** What this computer knows of the account's projects, as `projectsCache.json` holds it. */
export type ProjectsCache = {
  version: 5
  /** ISO text. */
  syncedAt: string
  /** New chats begin in it. */
  currentProjectId: string | null
  /** Whether the service has yet to hear of the current project. */
  currentPending: boolean
  /** All that the account can read, in the service's order. */
  projects: Project[]
}

export type Project = {
  project_id: string
  project_name: string
  /** "own", "shared" or "public". */
  access: string
  /** "ADMIN", "EDIT" or "VIEW". */
  p2u_role: string
  is_default: boolean
  /** "mac", "windows", or null for all. */
  platform: string | null
  is_blocked: boolean
  /** Of a shared one. */
  owner_email: string | null
  created_at: string | null
  /** Items that the service still reviews, and those that it has turned down. They are not in here. */
  pending_count: number
  rejected_count: number
  tasks: Task[]
  /** Their texts stay on the service. */
  skill_count: number
  /** Summaries of connections, as the service sent them. */
  apis: ApiSummary[]
  mcp_servers: McpSummary[]
}
export type Task = { task_id: string; task_name: string; task_instructions: string }

export type ApiSummary = {
  api_id: string
  api_name: string
  api_description?: string
  api_base_url?: string
  /** "velmo" is one that the service itself provides. */
  api_auth?: string
  api_auth_param?: string
  api_auth_help?: string
  operations?: OperationSummary[]
}
export type McpSummary = {
  mcp_server_id: string
  mcp_server_name: string
  mcp_server_description?: string
  mcp_server_url?: string
  mcp_server_auth?: string
  mcp_server_auth_param?: string
  mcp_server_auth_help?: string
  tools?: OperationSummary[]
}
type OperationSummary = { id: string; summary?: string; effect?: string; base_url?: string }
