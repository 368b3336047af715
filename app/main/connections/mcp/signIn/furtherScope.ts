import type { McpError } from '../mcpClient/mcpError'
import { parseChallenge } from './discovery'

/**
 * What a sign-in has to allow, after a server has refused a call since this scope is too narrow for it. Null where that
 * is not why, or where the server has refused what it asks for.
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
