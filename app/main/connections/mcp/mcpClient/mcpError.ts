type Details = {
  kind?: 'stopped' | 'transport' | 'session_expired' | 'auth' | 'http' | 'rpc'
  status?: number
  /** What the server wants instead, in its own words. */
  challenge?: string | null
  /** The server's own code for the error. */
  code?: unknown
  /** The sign-in has ended, and only the user can begin another. */
  signedOut?: boolean
}
/** Why a request to an MCP server failed: a phrase for the caller's own sentence. */
export type McpError = Error & Details

export const mcpError = (message: string, details: Details = {}): McpError =>
  Object.assign(new Error(message), details)
