import type { Plan } from '../../../../shared/records/plan'
import type { HeldTalk } from './talk'

/** Keeps the conversations with the models of paused runs, so that these go on where they were. */
export const createHeldTalks = () => {
  const held = new Map<string, HeldTalk>()
  return {
    keep: (conversationId: string, talk: HeldTalk) => {
      held.set(conversationId, talk)
    },
    /** Gives a conversation out, if the run that goes on now is still at its newest reply. */
    take: (conversationId: string, { cua }: Plan) => {
      const talk = held.get(conversationId)
      held.delete(conversationId)
      const isPaused = cua?.status === 'awaiting_approval'
      return isPaused && talk?.reply.responseId === cua.responseId ? talk : undefined
    },
    /** Forgets the conversation of a run that its user has ended. */
    release: (conversationId: string) => {
      held.delete(conversationId)
    },
  }
}
