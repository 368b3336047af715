type Details = {
  kind?: 'stopped' | 'transport' | 'auth' | 'http' | 'rpc'
  status?: number
  /** What the server wants instead, in its own words. */
  challenge?: string | null
  /** The server's own code for the error. */
  code?: unknown
  /** What the server, or its sign-in service, has said of the error, in words that are not ours. */
  said?: string
  /** The call of a tool has gone out, and not only what comes before it. */
  isCallSent?: true
  /** The server no longer knows the session, and has not looked at the request. */
  isSessionGone?: boolean
  /** Another address of the same host, to which the server sends everybody. */
  movedTo?: string
  /** The sign-in has ended, and only the user can begin another. */
  signedOut?: boolean
}
/** Why a request to an MCP server failed: a phrase for the caller's own sentence. */
export type McpError = Error &
  Details & { /** The phrase without what the server said. */ ownWords: string }

export const mcpError = (ownWords: string, details: Details = {}): McpError => {
  const { said } = details
  const message = said === undefined ? ownWords : `${ownWords}: ${said}`
  return Object.assign(new Error(message), { ownWords, ...details })
}
