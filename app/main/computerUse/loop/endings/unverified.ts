import { runEntry, stepRundown } from '../../../state/memory/conversationMemory'
import { blockPlan } from '../../../state/plan/blockPlan'
import { blockedStage } from '../../../state/plan/runStage'
import { loggedModelText } from '../../../state/secretPatterns'
import type { Drive } from '../drive'
import type { SegmentEnd } from '../segmentResult'

/** Ends a run whose model has called it done twice, and could not prove it. */
export const endAsUnverified = async (
  { chat, plan, addLine, debug }: Pick<Drive, 'chat' | 'plan' | 'addLine' | 'debug'>,
  missing: string,
): Promise<SegmentEnd> => {
  blockPlan(plan)
  plan.cua = blockedStage(plan)
  addLine({ kind: 'control', label: `Verification failed: ${missing}`, status: 'failed' })
  debug('cua.verifyFailed', { missing: loggedModelText(missing) })
  await chat.postMessage(`I stopped, but could not verify the goal is complete: ${missing}`)
  const summary = `Stopped as finished, but verification failed: ${missing}\n${stepRundown(plan)}`
  await chat.remember(runEntry(plan, { outcome: 'handback', summary }))
  return { ok: true, kind: 'message', outcome: 'handback', failureDetail: missing }
}
