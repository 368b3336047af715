import { type RunEnd, runEntry } from '../../../state/memory/conversationMemory'
import type { Drive } from '../drive'

/** What later turns of the chat will know of the run. */
export const recordRunMemory = ({ chat, plan }: Pick<Drive, 'chat' | 'plan'>, end: RunEnd) =>
  chat.remember(runEntry(plan, end))
