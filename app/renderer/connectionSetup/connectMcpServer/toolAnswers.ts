import { hostOf } from '../../../shared/address'
import type { ToolList, ToolListFailure } from '../../../shared/records/toolList'
import { authToSave, listedTools, signInOf } from './mcpAccess'
import { type McpCard, mcpCardTool } from './mcpCard'

const MAX_DESCRIPTION_CHARS = 600

type Listing = Extract<ToolList, { ok: true }>

/** What the card shows once the server at this address has listed its tools. */
export const afterListing = (
  card: McpCard,
  url: string,
  { tools, protocolVersion }: Listing,
): Partial<McpCard> => {
  const { name, description, existing } = card
  // The user may have chosen some while the server was asked.
  const known = card.url === url ? (listedTools(card) ?? []) : []
  const cardTools = tools.map(mcpCardTool).map((tool) => {
    const { enabled, effect } = known.find(({ label }) => label === tool.label) ?? tool
    return { ...tool, enabled, effect }
  })
  const whatItDoes = cardTools.map(({ label, detail }) => detail || label).join('; ')
  return {
    listed: { url, tools: cardTools, protocolVersion },
    description: description.trim()
      ? description
      : `${name}: ${whatItDoes}`.slice(0, MAX_DESCRIPTION_CHARS),
    existing: existing && { ...existing, refetched: true },
    error: tools.length > 0 ? '' : 'The server lists no tools.',
  }
}

/** What the card shows once the server has refused to list its tools. `asked` is the card as it was then. */
export const afterRefusal = (
  asked: McpCard,
  { kind, signIn, needsKey, error }: ToolListFailure,
): Partial<McpCard> => {
  if (signIn && !signInOf(asked)) return { auth: 'oauth', askedBy: hostOf(asked.url), error: '' }
  if (kind !== 'auth') return { error: `Couldn't connect: ${error}` }
  if (asked.auth !== 'oauth') {
    if (authToSave(asked) === 'none') return { error: 'Add your key first.' }
    return { error: needsKey ? error : 'The server refused the key. Check it and connect again.' }
  }
  return {
    signIn: null,
    isSignInOver: true,
    error: needsKey ? error : 'The server refused the sign-in. Sign in again.',
  }
}
