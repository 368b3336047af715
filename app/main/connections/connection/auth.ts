import { takesKey } from '../../../shared/definitions'

/** How a connection takes the user's key. */
export type Auth = {
  auth: string
  /** The header, the query parameter or the dotted path in the body that carries the key. */
  authParam: string | null
}

/** Whether the user has to give a key first, or to sign in. */
export const needsKey = ({ auth }: Pick<Auth, 'auth'>) => auth === 'oauth' || takesKey(auth)

/** A key without what is often copied along: blanks, and the word that documentations show before a bearer token. */
export const copiedKey = ({ auth, authParam }: Auth, copied: string) => {
  const key = copied.trim()
  if (auth === 'bearer') return key.replace(/^bearer\s+/i, '')
  const isLogin = auth === 'header' && authParam?.toLowerCase() === 'authorization'
  const [, login] = (isLogin && NAME_AND_PASSWORD.exec(key)) || []
  return login ? `Basic ${Buffer.from(login).toString('base64')}` : key
}

/** As documentations show it for `curl`. No other login for this header has a colon in its first word. */
const NAME_AND_PASSWORD = /^(?:basic\s+)?([^\s:]+:.*)$/i

/** The headers by which an MCP server knows the user. */
export const authHeaders = ({ auth, authParam }: Auth, key: string): Record<string, string> => {
  if (auth === 'bearer' || auth === 'oauth') return { authorization: `Bearer ${key}` }
  return auth === 'header' && authParam ? { [authParam]: key } : {}
}
