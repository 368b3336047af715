import { isWebAddress } from '../../../shared/address'
import { takesKey } from '../../../shared/definitions'
import { type DesktopAgent, IPC } from '../../../shared/ipc'
import type { Trial } from '../../../shared/records/connections'
import { asRefusal } from '../../mainProcess/refusals'
import { OPEN_ACCESS, trialText } from '../connectionWords'
import { connectorError } from '../outcomeWords'
import type { ApiCard } from './apiCard'
import { apiDefFromCard } from './apiDefinition'
import { typedApiKey } from './apiHosts'

/** Calls the first operation that can be tried by itself. Answers what came of it, in words for the user. */
export const tryApi = async (card: ApiCard, invoke: DesktopAgent['invoke']) => {
  if (!isWebAddress(card.baseUrl)) return connectorError({ error: 'api_base_url_invalid' })
  const isAnyTicked = card.parts.some(({ ops }) => ops.some(({ enabled }) => enabled))
  if (!isAnyTicked) return connectorError({ error: 'api_no_enabled_operations' })
  let trial: Trial = { ok: false }
  for (const part of card.parts.keys()) {
    const ref = card.existing?.ref ?? null
    const request = { def: apiDefFromCard(card, part), key: typedApiKey(card), ref }
    trial = await invoke(IPC.Connectors.TryDraft, request).catch(asRefusal)
    if (!trial.untried) break
  }
  return trialText(trial, takesKey(card.draft.api_auth) ? 'key and the address' : OPEN_ACCESS)
}
