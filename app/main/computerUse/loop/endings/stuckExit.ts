import { stepRundown } from '../../../state/memory/conversationMemory'
import { pauseStopped } from '../cards/stopped'
import type { Drive } from '../drive'
import { canEscalate } from '../model/runTier'
import type { Look } from '../model/view'
import type { SegmentEnd, StuckReason } from '../segmentResult'
import { askForRecap } from './recap'

const ASK: Record<StuckReason, string> = {
  stalled:
    'The screen stopped changing after repeated attempts, so this stretch is stopping for a plan revision - this call was NOT executed. In short plain text, state what you accomplished, what you were attempting, and what appears stuck.',
  oscillating:
    'You have been repeating the same actions without making progress, so this stretch is stopping for a plan revision - this call was NOT executed. In short plain text, state what you accomplished, what you were attempting, and what is blocking you.',
}

/** Hands a run that gets nowhere back, so that it goes on in another way. */
export const stuckExit = async (
  drive: Drive,
  reason: StuckReason,
  shot: Look | null,
): Promise<SegmentEnd> => {
  const { plan, progress, settingsState, asking, addLine, debug } = drive
  const way = canEscalate(settingsState, plan)
    ? 'handing over to the deeper model'
    : 'revising the plan'
  addLine({ kind: 'control', label: `Stuck - ${way}`, status: 'done' })
  if (reason === 'stalled') debug('cua.stalled', { turns: progress.replies - 1 })
  debug('cua.replanNeeded', { reason, replans: plan.replans ?? 0 })
  const recap = await askForRecap(drive, reason, ASK[reason], shot)
  // The user does not want the run to go on in any way.
  if (asking.cut()) return pauseStopped(drive)
  return { ok: true, kind: 'replan', reason, blocker: recap || stepRundown(plan) }
}
