import { isDeepStrictEqual } from 'node:util'
import type { Plan } from '../../../../shared/records/plan'
import type { Run } from '../../../runParts/run'
import type { HeldTalk } from './talk'

type PausedRun = Pick<Run, 'chat' | 'models' | 'settingsState'>

/** Keeps the conversations with the models of paused runs, so that these go on where they were. */
export const createHeldTalks = () => {
  const held = new Map<string, { talk: HeldTalk; access: object }>()
  return {
    keep: (run: PausedRun, talk: HeldTalk) => {
      held.set(run.chat.id, { talk, access: accessOf(run) })
    },
    /** Gives a conversation out, if the run that goes on now is still at its newest reply. */
    take: (run: PausedRun, { cua }: Plan) => {
      const { talk, access } = held.get(run.chat.id) ?? {}
      held.delete(run.chat.id)
      if (cua?.status !== 'awaiting_approval' || talk?.reply.responseId !== cua.responseId) return
      return isDeepStrictEqual(access, accessOf(run)) ? talk : undefined
    },
    /** Forgets the conversation of a run that its user has ended. */
    release: (conversationId: string) => {
      held.delete(conversationId)
    },
  }
}

/** The user may have signed in anew, or changed to another provider, such as after their credits ran out. */
const accessOf = ({ models, settingsState }: PausedRun) => ({
  provider: settingsState.provider,
  apiKey: models.apiKey,
})
