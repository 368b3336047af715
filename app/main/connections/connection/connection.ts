import type { ApiOperation } from './operations/apiOperations'
import type { ToolOperation } from './operations/toolOperations'

/** A web API or an MCP server that the agent can call, with all that a call needs to know. */
export type Connection = ApiConnection | McpConnection

/** The same, of whose operations no more may be known than what the projects cache lists. */
export type ListedConnection = ApiConnection<OperationSummary> | McpConnection<OperationSummary>

export type ApiConnection<Operation extends OperationSummary = ApiOperation> = ConnectionBase & {
  kind: 'api'
  /** For all operations without an address of their own. */
  baseUrl: string
  ops: Operation[]
}
export type McpConnection<Operation extends OperationSummary = ToolOperation> = ConnectionBase & {
  kind: 'mcp'
  url: string
  ops: Operation[]
}

export type ConnectionBase = {
  /** By which plans and models name it: "My connections/Todo". */
  key: string
  /** To which keys, sign-ins and grants are tied. */
  ref: string
  /** The service's id, or that of the user's own connection. */
  id: string
  name: string
  description: string
  /** "personal" for the user's own, else that of its project. */
  access: string
  projectId: string | null
  host: string
  auth: string
  /** The header, the query parameter or the dotted path in the body that carries the key. */
  authParam: string | null
  /** Where the user gets the key. */
  authHelp: string | null
}

export type OperationSummary = {
  id: string
  summary: string
  /** Whatever is not "read" changes something. */
  effect: string
  /** Its own address. Null where that of the connection applies. */
  baseUrl?: string | null
}
