import type { McpError } from '../mcpClient/mcpError'
import { parseChallenge } from './discovery'

/**
 * The scope for another sign-in, after a server has refused a call because this one is too narrow. Null where that is
 * not why, or where this one already has all that the server asks for.
 */
export const furtherScope = (
  { status, challenge }: Pick<McpError, 'status' | 'challenge'>,
  scope: string,
) => {
  const { error, scope: wanted = '' } = parseChallenge(challenge ?? null)
  const both = joinScopes(scope, wanted)
  return status === 403 && error === 'insufficient_scope' && both !== joinScopes(scope)
    ? both
    : null
}

export const joinScopes = (...scopes: string[]) =>
  [...new Set(scopes.join(' ').split(' '))].filter(Boolean).join(' ')
