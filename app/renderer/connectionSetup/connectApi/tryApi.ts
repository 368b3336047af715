import { type DesktopAgent, IPC } from '../../../shared/ipc'
import type { Trial } from '../../../shared/records/connections'
import { asRefusal } from '../../mainProcess/refusals'
import { triedLabel } from '../connectionWords'
import type { ApiCard } from './apiCard'
import { apiDefFromCard } from './apiDefinition'
import { typedKey } from './apiHosts'

/** Calls the first operation that can be tried by itself. Answers what came of it, for the user. */
export const tryApi = async (card: ApiCard, invoke: DesktopAgent['invoke']) => {
  let trial: Trial = { ok: false }
  for (const part of card.parts) {
    const request = { def: apiDefFromCard(card, part), key: typedKey(card) }
    trial = await invoke(IPC.Connectors.TryDraft, request).catch(asRefusal)
    if (!trial.untried) break
  }
  return trialText(trial)
}

const trialText = (trial: Trial) => {
  const { ok, status, error } = trial
  if (ok) return `It works: ${triedLabel(trial)} answered ${status}.`
  return status
    ? `${triedLabel(trial)} answered ${status} - check the key and the address.`
    : error || "It didn't work."
}
