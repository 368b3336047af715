import { unlessAborted } from '../../../shared/unlessAborted'
import type { Recap } from '../../computerUse/loop/segmentResult'
import type { Chat } from '../../runParts/chat'
import type { Run } from '../../runParts/run'
import { summarizeError } from '../../state/debugLog'

/** After this long, the user's next message is answered without the notes. */
const LONGEST_WAIT_MS = 15_000

/** Lets a finished run take its notes, and counts what they have cost. */
export const takeNotes = async (
  { chat }: { chat: Pick<Chat, 'changePlan'> },
  recap: () => Promise<Recap>,
) => {
  const { runId, usage, turns } = await recap()
  await chat.changePlan((plan) => {
    // The chat may have gone on to another run.
    if (!plan.warehouse || plan.runId !== runId) return false
    Object.assign(plan.warehouse, { usage, turns })
    return true
  })
}

export type RecapTails = ReturnType<typeof createRecapTails>

/** Lets a finished run note what it has learned, while the user reads its answer already. */
export const createRecapTails = ({ longestWaitMs = LONGEST_WAIT_MS } = {}) => {
  /** The notes that are still being taken, by their chat. None of them fails. */
  const tails = new Map<string, Promise<unknown>>()

  return {
    startRecap: ({ chat, debug }: Pick<Run, 'chat' | 'debug'>, recap: () => Promise<Recap>) => {
      const tail = takeNotes({ chat }, recap).catch((error) =>
        debug('cua.recapTailFailed', { error: summarizeError(error).message }),
      )
      tails.set(chat.id, tail)
    },
    /** Waits for the notes, so that the chat's next goal is planned with them. A Stop ends the wait. */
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
