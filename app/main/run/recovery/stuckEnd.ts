import type { StuckReason } from '../../computerUse/loop/segmentResult'
import type { Run } from '../../runParts/run'
import { runEntry, stepRundown } from '../../state/memory/conversationMemory'
import { blockPlan } from '../../state/plan/blockPlan'

/** Why a run got no further, and what its model said of it. */
export type Stuck = { reason: StuckReason; blocker: string }
type StuckEnd = {
  ok: true
  kind: 'message'
  /** The service has one word for both reasons. */
  outcome: 'stalled'
  handback?: undefined
  failureDetail: string
}

const SENTENCES: Record<StuckReason, string> = {
  oscillating: 'I kept repeating the same actions without making progress',
  stalled: 'The screen stopped changing after repeated attempts',
}

/** Ends a run for which no other way was found. */
export const endStuck = async (
  { chat, debug }: Pick<Run, 'chat' | 'debug'>,
  { reason, blocker }: Stuck,
): Promise<StuckEnd> => {
  const { plan } = await chat.read()
  if (plan) {
    blockPlan(plan)
    await chat.savePlan(plan)
  }
  const text = `${SENTENCES[reason]}, so I stopped. Please take a look.\n\n${blocker}`.trim()
  const summary = blocker || (plan ? stepRundown(plan) : 'Stuck without a recap.')
  const end = { outcome: 'stalled', summary } as const
  const entry = plan ? runEntry(plan, end) : { kind: 'run' as const, runId: null, goal: '', ...end }
  await chat.answer({ text, entry })
  debug('cua.stuckEnded', { reason })
  return { ok: true, kind: 'message', outcome: 'stalled', failureDetail: blocker }
}
