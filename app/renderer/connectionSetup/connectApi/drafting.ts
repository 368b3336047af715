import { IPC } from '../../../shared/ipc'
import type { DraftedApi } from '../../../shared/records/connectorDraft'
import { unlessGivenUp } from '../../chatTurn/leaving'
import { asRefusal } from '../../mainProcess/refusals'
import { type SetupParts, yesOrNotNow } from '../askUntilSaved'
import { connectorError } from '../outcomeWords'
import type { Sources } from './apiCard'

export type Drafting = ReturnType<typeof createDrafting>

/** The service reads about an API and drafts its definition, which takes up to some minutes. */
export const createDrafting = ({ state, promptDecision, invoke }: SetupParts) => {
  /** With `previous`, the corrections are for that definition. */
  const draft = async ({ name, urls, notes, corrections }: Sources, previous: object | null) => {
    const text = `Reading about ${name} and drafting the connection…`
    const phase = { text, etaSeconds: 20, mascot: 'thinking' } as const
    state.doing.value = phase
    const request = { name, urls, notes, corrections, previous }
    const answer = await invoke(IPC.Connectors.Draft, request).catch(asRefusal)
    // By now the page may show another phase.
    if (state.doing.value === phase) state.doing.value = null
    return answer
  }
  /** Drafts until that has worked. Null when the user gives up. */
  const draftUntilDone = async (
    title: string,
    ...wanted: Parameters<typeof draft>
  ): Promise<DraftedApi | null> => {
    const answer = await unlessGivenUp(state, draft(...wanted))
    if (!answer) return null
    if (answer.ok) return answer.draft
    const description = connectorError(answer)
    const { picked } = await promptDecision({
      title,
      description,
      options: yesOrNotNow('Try again'),
    })
    return picked ? draftUntilDone(title, ...wanted) : null
  }
  return { draft, draftUntilDone }
}
