import { isWebAddress } from '../../../shared/address'
import { takesKey } from '../../../shared/definitions'
import { connectorError } from '../outcomeWords'
import type { McpCard } from './mcpCard'

/** The tools of the server at the card's address. Null until it has listed them. */
export const listedTools = ({ listed, url }: McpCard) => (listed?.url === url ? listed.tools : null)

/** The key that the user has typed. Whoever signs in needs none. */
export const typedServerKey = ({ auth, key }: McpCard) => (auth !== 'oauth' && key.trim()) || null

/** The sign-in that was made on the card. */
export const signInOf = ({ auth, signIn, url }: McpCard) =>
  auth === 'oauth' && signIn?.url === url ? signIn : null

/** How the saved connection gets in. A key or sign-in that was saved for one address is not for another. */
export const savedAuth = ({ existing, url }: McpCard) =>
  existing?.def.mcp_server_url === url ? existing.def.mcp_server_auth : 'none'

export const hasToSignIn = (card: McpCard) => {
  const isSignedIn = savedAuth(card) === 'oauth' && !card.isSignInOver
  return card.auth === 'oauth' && !signInOf(card) && !isSignedIn
}

/** What the user has yet to type before the server can be asked. Empty when that is all there. */
export const missingAccess = (card: McpCard) => {
  if (!isWebAddress(card.url)) return connectorError({ error: 'mcp_server_url_invalid' })
  return authToSave(card) === 'header' && !card.authParam.trim() ? NO_HEADER : ''
}
const NO_HEADER = 'Type the name of the header in which the server takes the key.'

/** How the connection gets in once it is saved. */
export const authToSave = (card: McpCard) => {
  if (signInOf(card)) return 'oauth'
  // A saved key may be sent in another way from now on.
  const hasSavedKey = card.auth !== 'oauth' && takesKey(savedAuth(card))
  return typedServerKey(card) || hasSavedKey ? card.auth : savedAuth(card)
}
