import { takesKey } from '../../../shared/definitions'
import type { ConnectionBase } from './connection'

export type Auth = Pick<ConnectionBase, 'auth' | 'authParam'>

/** Whether the user has to give a key first, or to sign in. */
export const needsKey = ({ auth }: Pick<Auth, 'auth'>) => auth === 'oauth' || takesKey(auth)

/** The headers by which an MCP server knows the user. */
export const authHeaders = ({ auth, authParam }: Auth, key: string): Record<string, string> => {
  if (auth === 'bearer' || auth === 'oauth') return { authorization: `Bearer ${key}` }
  return auth === 'header' && authParam ? { [authParam]: key } : {}
}
