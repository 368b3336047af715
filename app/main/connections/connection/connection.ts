import type { Auth } from './auth'
import type { ApiOperation } from './operations/apiOperations'
import type { ToolOperation } from './operations/toolOperations'

/** A web API or an MCP server that the agent can call, with all that a call needs to know. */
export type Connection = ApiConnection | McpConnection

/** A connection of which perhaps only summaries of the operations are known, as the projects cache has them. */
export type ListedConnection = ApiConnection<OperationSummary> | McpConnection<OperationSummary>

export type ApiConnection<Operation extends OperationSummary = ApiOperation> = ConnectionBase & {
  kind: 'api'
  /** The address of all operations that have none of their own. */
  baseUrl: string
  ops: Operation[]
}
export type McpConnection<Operation extends OperationSummary = ToolOperation> = ConnectionBase & {
  kind: 'mcp'
  url: string
  ops: Operation[]
}

export type ConnectionBase = Auth & {
  /** What plans and models call it: "My connections/Todo". */
  key: string
  /** The name under which its key, its sign-in and its grants are saved. */
  ref: string
  /** The id that the service gave it, or this program if it is the user's own. */
  id: string
  name: string
  description: string
  /** "personal" for the user's own, else how its project is open to the user: "own", "shared" or "public". */
  access: string
  projectId: string | null
  host: string
  /** Where the user gets the key. */
  authHelp: string | null
}

export type OperationSummary = {
  id: string
  summary: string
  /** Whatever is not "read" changes something. */
  effect: string
  /** The operation's own address. Null where that of the connection applies. */
  baseUrl?: string | null
}
