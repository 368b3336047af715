import type { ConnectionBase } from './connection'

export type Auth = Pick<ConnectionBase, 'auth' | 'authParam'>

const WITH_KEY = ['bearer', 'header', 'query', 'body', 'oauth']

/** Whether the user has to give a key first, or to sign in. */
export const needsKey = ({ auth }: Pick<Auth, 'auth'>) => WITH_KEY.includes(auth)

/** The headers by which an MCP server knows the user. */
export const authHeaders = ({ auth, authParam }: Auth, key: string): Record<string, string> => {
  if (auth === 'bearer' || auth === 'oauth') return { authorization: `Bearer ${key}` }
  return auth === 'header' && authParam ? { [authParam]: key } : {}
}
