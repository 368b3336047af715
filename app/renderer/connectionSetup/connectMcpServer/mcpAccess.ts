import type { McpCard } from './mcpCard'

/** Null until the server at the card's address has listed them. */
export const toolsOf = ({ listed, url }: McpCard) => (listed?.url === url ? listed.tools : null)

/** Whoever signs in needs none. */
export const typedKey = ({ auth, key }: McpCard) => (auth !== 'oauth' && key.trim()) || null

/** The sign-in that was made on the card. */
export const signInOf = ({ auth, signIn, url }: McpCard) =>
  auth === 'oauth' && signIn?.url === url ? signIn : null

/** How the saved connection gets in. What was saved for one address is not for another. */
export const savedAuth = ({ existing, url }: McpCard) =>
  existing?.def.mcp_server_url === url ? existing.def.mcp_server_auth : 'none'

export const hasToSignIn = (card: McpCard) => {
  const isSignedIn = savedAuth(card) === 'oauth' && !card.isSignInOver
  return card.auth === 'oauth' && !signInOf(card) && !isSignedIn
}

/** How the connection gets in once it is saved. */
export const authToSave = (card: McpCard) => {
  if (signInOf(card)) return 'oauth'
  return typedKey(card) ? card.auth : savedAuth(card)
}
