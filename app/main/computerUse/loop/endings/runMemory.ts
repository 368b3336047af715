import { type RunEnd, runTurn } from '../../../state/memory/conversationMemory'
import type { Drive } from '../drive'

/** What later turns of the chat will know of the run. */
export const recordRunMemory = (
  { storage, conversationId, plan }: Pick<Drive, 'storage' | 'conversationId' | 'plan'>,
  end: RunEnd,
) => storage.appendMemoryEntry({ conversationId, entry: runTurn(plan, end) })
