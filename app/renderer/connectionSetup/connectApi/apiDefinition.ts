import { documentedOperations } from '../../../shared/documentedOperations'
import type { ApiDraft } from '../../../shared/records/connectorDraft'
import { type ApiCard, type ApiPart, partName } from './apiCard'

/** A connection as the card shows it: its own, or another one that the draft makes. */
export const apiDefFromCard = (card: ApiCard, part = 0): ApiDraft => ({
  api_name: partName(card, part),
  api_description: card.description.trim(),
  api_base_url: card.baseUrl,
  api_auth: card.draft.api_auth,
  api_auth_param: card.draft.api_auth_param || null,
  api_auth_help: card.draft.api_auth_help,
  api_spec: specOf(card.parts[part]),
  api_source_urls: card.urls,
  api_source_notes: card.notes || null,
})

/** The definition that the service is to correct. */
export const apiCardPrevious = (card: ApiCard) => ({
  ...apiDefFromCard(card),
  more: card.parts.slice(1).map((part) => ({ api_spec: specOf(part) })),
})

/** The definition of a part, with what the user has chosen for each operation. */
const specOf = ({ spec, ops }: Partial<ApiPart> = {}) => {
  const copy = structuredClone(spec)
  for (const [at, { definition }] of documentedOperations(copy).entries()) {
    definition['x-velmo-enabled'] = ops?.[at]?.enabled
    definition['x-velmo-effect'] = ops?.[at]?.effect
  }
  return copy
}
