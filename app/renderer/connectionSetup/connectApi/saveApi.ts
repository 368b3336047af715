import { type DesktopAgent, IPC } from '../../../shared/ipc'
import type { SavedConnection } from '../../../shared/records/connections'
import type { ServiceFailure } from '../../../shared/records/serviceFailure'
import { asRefusal } from '../../mainProcess/refusals'
import type { ApiCard, ApiPart, ApiToSave } from './apiCard'
import { apiDefFromCard } from './apiDefinition'
import { typedApiKey } from './apiHosts'

/** The parts of which the user wants an operation, and the one that the card changes. */
export const apiCardPartsToSave = ({ parts, existing }: ApiCard) =>
  parts.filter((part, at) => part.ops.some(({ enabled }) => enabled) || (existing && at === 0))

const requestFor = (card: ApiCard, part: ApiPart): ApiToSave => {
  const { existing, target } = card
  const def = apiDefFromCard(card, part)
  const request = { type: 'api', def, key: typedApiKey(card), target, isNew: true } as const
  if (!existing) return request
  const { ref } = existing
  return part === card.parts[0] ? { ...request, existing: { ref } } : { ...request, keyFrom: ref }
}

/** Saves one part after the other, up to the first that is refused. Answers what the last one has got. */
export const saveApi = async (card: ApiCard, invoke: DesktopAgent['invoke']) => {
  let answer: SavedConnection | ServiceFailure = { ok: false, error: 'api_no_enabled_operations' }
  for (const part of apiCardPartsToSave(card)) {
    const at = card.parts.indexOf(part)
    const wanted = requestFor(card, part)
    const earlier = card.saved.get(at)
    if (earlier && JSON.stringify(earlier.wanted) === JSON.stringify(wanted)) {
      answer = earlier.answer
      continue
    }
    // A part that the user has changed since it was saved goes over the saved one.
    const isThere = earlier && earlier.wanted.target === wanted.target
    const existing = isThere ? { ref: earlier.answer.ref } : wanted.existing
    answer = await invoke(IPC.Connectors.Save, { ...wanted, existing }).catch(asRefusal)
    if (!answer.ok) return answer
    card.saved.set(at, { wanted, answer })
  }
  return answer
}
