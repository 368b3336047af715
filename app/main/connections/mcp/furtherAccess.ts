import type { McpConnection, OperationSummary } from '../connection/connection'
import { type McpError, mcpError } from './mcpClient/mcpError'
import type { SavedSignIns } from './savedSignIns'
import { furtherScope, joinScopes } from './signIn/furtherScope'

type Server = Pick<McpConnection<OperationSummary>, 'ref' | 'host' | 'name' | 'url'>
export type FurtherAccess = ReturnType<typeof createFurtherAccess>

/** Some servers ask for more access only once a tool needs it, which takes another sign-in. */
export const createFurtherAccess = ({
  signIns,
}: {
  signIns: Pick<SavedSignIns, 'readSignIn' | 'forgetKey'>
}) => {
  /** What servers have asked for, by their addresses. */
  const scopes = new Map<string, string>()

  /** Everything that a sign-in to a server has to allow. */
  const scopeFor = (url: string, scope: string) => joinScopes(scope, scopes.get(url) ?? '')

  /** Ends a sign-in that is not enough for a call, so that the user is asked for another. Answers what to tell. */
  const endIfNotEnough = async (owner: string, server: Server, error: McpError) => {
    const saved = error.status === 403 ? await signIns.readSignIn(owner, server) : null
    const wanted = saved && furtherScope(error, scopeFor(server.url, saved.record.scope))
    if (!wanted) return error
    scopes.set(server.url, wanted)
    await signIns.forgetKey(owner, server.ref)
    const message = `the sign-in to ${server.name} does not allow this`
    return mcpError(message, { kind: 'auth', signedOut: true })
  }
  return { scopeFor, endIfNotEnough }
}
