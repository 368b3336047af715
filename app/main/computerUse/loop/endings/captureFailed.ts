import { runEntry, stepRundown } from '../../../state/memory/conversationMemory'
import { blockPlan } from '../../../state/plan/blockPlan'
import type { Drive } from '../drive'
import type { SegmentEnd } from '../segmentResult'

/** Ends the run: no model is asked what to do on a screen that it cannot see. */
export const captureFailed = async (
  { chat, plan, save, debug }: Pick<Drive, 'chat' | 'plan' | 'save' | 'debug'>,
  error: string,
): Promise<SegmentEnd> => {
  blockPlan(plan)
  save()
  debug('cua.captureFailed', { error })
  const message = `I can't see the screen: ${error}`
  await chat.postMessage(message)
  const summary = `${message}\n${stepRundown(plan)}`
  await chat.remember(runEntry(plan, { outcome: 'capture_failed', summary }))
  return { ok: true, kind: 'message', outcome: 'capture_failed' }
}
