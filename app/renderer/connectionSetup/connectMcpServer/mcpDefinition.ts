import type { McpDraft } from '../../../shared/records/connectorDraft'
import { authToSave, listedTools } from './mcpAccess'
import type { McpCard } from './mcpCard'

/** The listed tools, with what the user has chosen for each. */
export const choicesOf = (card: McpCard) =>
  listedTools(card)?.map(({ raw, enabled, effect }) => ({
    ...raw,
    'x-velmo-enabled': enabled,
    'x-velmo-effect': effect,
  })) ?? null

/** The server as the card shows it. */
export const mcpDefFromCard = (card: McpCard): McpDraft => {
  const auth = authToSave(card)
  return {
    mcp_server_name: card.name.trim(),
    mcp_server_description: card.description.trim(),
    mcp_server_url: card.url,
    mcp_server_auth: auth,
    mcp_server_auth_param: auth === 'header' ? card.authParam.trim() : null,
    mcp_server_auth_help: card.existing?.def.mcp_server_auth_help ?? null,
    mcp_server_tools: { tools: choicesOf(card) ?? [] },
    mcp_server_protocol_version: card.listed?.protocolVersion ?? '',
  }
}
