import { joinGiven } from '../../../../shared/joinGiven'
import { STOPPED_EARLY } from '../../../planner/goalReached'
import { runEntry, stepRundown } from '../../../state/memory/conversationMemory'
import { blockPlan } from '../../../state/plan/blockPlan'
import { blockedStage } from '../../../state/plan/runStage'
import type { Drive } from '../drive'
import type { SegmentEnd } from '../segmentResult'
import { giveDesktopBack } from './giveDesktopBack'
import { askForRecap } from './recap'

const ASK =
  'This run is ending without completing the plan. For the record (a note for future turns): state briefly what was accomplished, what remains, and what you were missing or waiting on.'

type Stopped = {
  /** What the model said last. */
  message: string
  /** Why the run has stopped, which the message may not say. */
  why: string
}

/** Ends a run whose model has stopped before the end of the plan. */
export const endAsHandback = async (
  drive: Drive,
  { message, why }: Stopped,
): Promise<SegmentEnd> => {
  const { chat, plan, addLine, debug } = drive
  blockPlan(plan)
  plan.cua = blockedStage(plan)
  addLine({ kind: 'control', label: 'Stopped before finishing the plan', status: 'failed' })
  debug('cua.handback', { at: plan.currentIndex, of: plan.steps.length })
  // The model's own words, which the chat has already, may sound as if all were done.
  await chat.postMessage(joinGiven([STOPPED_EARLY, why], ' '))
  await giveDesktopBack(drive)

  const recap = await askForRecap(drive, 'handback', ASK)
  const notes = joinGiven([why, recap || stepRundown(plan)])
  const told = message ? { summary: message, notes } : { summary: notes }
  await chat.remember(runEntry(plan, { outcome: 'handback', ...told }))
  return {
    ok: true,
    kind: 'message',
    outcome: 'handback',
    handback: true,
    handbackMessage: message,
    failureDetail: recap || message || why,
  }
}
