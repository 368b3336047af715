import { runEntry, stepRundown } from '../../../state/memory/conversationMemory'
import { blockPlan } from '../../../state/plan/blockPlan'
import { loggedModelText } from '../../../state/secretPatterns'
import type { Drive } from '../drive'
import { responseIdOf } from '../model/talk'
import type { SegmentEnd } from '../segmentResult'

/** Ends a run whose model has called it done twice, and could not prove it. */
export const endAsUnverified = async (
  { chat, plan, addLine, debug }: Pick<Drive, 'chat' | 'plan' | 'addLine' | 'debug'>,
  missing: string,
): Promise<SegmentEnd> => {
  blockPlan(plan)
  plan.cua = { status: 'blocked', responseId: responseIdOf(plan) }
  addLine({ kind: 'control', label: `Verification failed: ${missing}`, status: 'failed' })
  debug('cua.verifyFailed', { missing: loggedModelText(missing) })
  await chat.postMessage(`I stopped, but could not verify the goal is complete: ${missing}`)
  const summary = `Stopped as finished, but verification failed: ${missing}\n${stepRundown(plan)}`
  await chat.remember(runEntry(plan, { outcome: 'handback', summary }))
  return { ok: true, kind: 'message', outcome: 'handback', failureDetail: missing }
}
