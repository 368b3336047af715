import type { RunOutcome } from '../../../../shared/records/conversation'
import { runGoal } from '../../../state/memory/conversationMemory'
import type { Drive } from '../drive'

type End = { outcome: RunOutcome; summary: string; notes?: string }

/** What later turns of the chat will know of the run. */
export const recordRunMemory = (
  { storage, conversationId, plan }: Pick<Drive, 'storage' | 'conversationId' | 'plan'>,
  end: End,
) =>
  storage.appendMemoryEntry({
    conversationId,
    entry: { kind: 'run', runId: plan.runId ?? null, goal: runGoal(plan), ...end },
  })
