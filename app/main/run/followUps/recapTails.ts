import type { Recap } from '../../computerUse/loop/segmentResult'
import { unlessAborted } from '../../platform/unlessAborted'
import type { Chat } from '../../runParts/chat'
import type { Run } from '../../runParts/run'
import { summarizeError } from '../../state/debugLog'

/** The user's next message wants its answer, with these notes or without them. */
const LONGEST_WAIT_MS = 15_000

export type RecapTails = ReturnType<typeof createRecapTails>

/** What a finished run still notes for itself, while its user reads the answer already. */
export const createRecapTails = ({ longestWaitMs = LONGEST_WAIT_MS } = {}) => {
  /** By the chat. None of them fails. */
  const tails = new Map<string, Promise<unknown>>()

  const finishRecap = async (chat: Chat, recap: () => Promise<Recap>) => {
    const { runId, usage, turns } = await recap()
    await chat.changePlan((plan) => {
      // The chat may have gone on to another run.
      if (!plan.warehouse || plan.runId !== runId) return false
      Object.assign(plan.warehouse, { usage, turns })
      return true
    })
  }
  return {
    startRecap: ({ chat, debug }: Pick<Run, 'chat' | 'debug'>, recap: () => Promise<Recap>) => {
      const tail = finishRecap(chat, recap).catch((error) =>
        debug('cua.recapTailFailed', { error: summarizeError(error).message }),
      )
      tails.set(chat.id, tail)
    },
    /** So that the chat's next turn knows them. A Stop ends the wait. */
    settleRecap: async (conversationId: string, stopSignal?: AbortSignal) => {
      const tail = tails.get(conversationId)
      if (!tail) return
      tails.delete(conversationId)
      const waited = AbortSignal.timeout(longestWaitMs)
      const signal = stopSignal ? AbortSignal.any([stopSignal, waited]) : waited
      await unlessAborted(signal, tail).catch(() => {})
    },
  }
}
