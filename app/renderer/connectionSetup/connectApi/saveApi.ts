import { type DesktopAgent, IPC } from '../../../shared/ipc'
import type { SavedConnection } from '../../../shared/records/connections'
import type { ServiceFailure } from '../../../shared/records/serviceFailure'
import { asRefusal } from '../../mainProcess/refusals'
import type { ApiCard, ApiToSave } from './apiCard'
import { apiDefFromCard } from './apiDefinition'
import { typedApiKey } from './apiHosts'

/** The places of the parts of which the user wants an operation, and of the one that the card changes. */
export const apiCardPartsToSave = ({ parts, existing }: ApiCard) =>
  [...parts.keys()].filter(
    (at) => parts[at]?.ops.some(({ enabled }) => enabled) || (existing && at === 0),
  )

const requestFor = (card: ApiCard, part: number): ApiToSave => {
  const { existing, target } = card
  const def = apiDefFromCard(card, part)
  const request = { type: 'api', def, key: typedApiKey(card), target, isNew: true } as const
  if (!existing) return request
  const { ref } = existing
  return part === 0 ? { ...request, existing: { ref } } : { ...request, keyFrom: ref }
}

/** Saves one part after the other, up to the first that is refused. Answers what the last one has got. */
export const saveApi = async (card: ApiCard, invoke: DesktopAgent['invoke']) => {
  let answer: SavedConnection | ServiceFailure = { ok: false, error: 'api_no_enabled_operations' }
  for (const part of apiCardPartsToSave(card)) {
    const wanted = requestFor(card, part)
    const earlier = card.saved.get(part)
    if (earlier && JSON.stringify(earlier.wanted) === JSON.stringify(wanted)) {
      answer = earlier.answer
      continue
    }
    // A part that the user has changed since it was saved replaces the saved one.
    const isThere = earlier && earlier.wanted.target === wanted.target
    const existing = isThere ? { ref: earlier.answer.ref } : wanted.existing
    answer = await invoke(IPC.Connectors.Save, { ...wanted, existing }).catch(asRefusal)
    if (!answer.ok) return answer
    card.saved.set(part, { wanted, answer })
  }
  return answer
}
