import type { Plan } from '../../../../shared/records/plan'
import { runEntry, stepRundown } from '../../../state/memory/conversationMemory'
import { responseIdOf } from '../../../state/plan/runStage'
import type { Drive } from '../drive'
import type { Recap, SegmentEnd } from '../segmentResult'
import { giveDesktopBack } from './giveDesktopBack'
import { askQuietly } from './recap'

const ASK =
  'The goal is complete and this run is ending. For the record (a note for future turns, not shown to the user right now): in short plain text, state what you did and any results or facts a follow-up question might need (names, values, files, locations).'
const WITHOUT_CLOSING_MESSAGE =
  ' Your closing message to the user is kept word for word beside this note, so leave out what it already says.'

type Claim = {
  closingMessage: string
  recordable: boolean
  verifiedEvidence: string | null
}

/** Ends a run that has reached its goal. Its notes come later, so that the user need not wait for them. */
export const endAtGoal = async (
  drive: Drive,
  { closingMessage, recordable, verifiedEvidence }: Claim,
): Promise<SegmentEnd> => {
  const { chat, plan, asking, progress, saveNow, debug } = drive
  plan.status = 'done'
  markAllStepsDone(plan)
  plan.cua = { status: 'done', responseId: responseIdOf(plan) }
  await saveNow()
  debug('cua.done', { turns: progress.replies - 1 })
  // Somebody who was away reads here how it went.
  if (!closingMessage) await chat.say(`Done: ${plan.goal}`)
  await chat.note('Plan complete.')
  asking.end()
  await giveDesktopBack(drive)
  const summary = closingMessage || stepRundown(plan)
  await chat.remember(runEntry(plan, { outcome: 'done', summary }))

  const recap = async (): Promise<Recap> => {
    const ask = closingMessage ? ASK + WITHOUT_CLOSING_MESSAGE : ASK
    const notes = await askQuietly(drive, 'done', ask)
    const runId = plan.runId ?? null
    if (notes) await chat.addRunNotes(runId, notes)
    return { runId, ...drive.totals() }
  }
  return { ok: true, kind: 'done', outcome: 'done', recordable, verifiedEvidence, summary, recap }
}

/** Marks all steps as done, and counts for the run's report those that the model had marked itself. */
export const markAllStepsDone = (plan: Plan) => {
  const { steps, warehouse } = plan
  if (warehouse) warehouse.stepsDone = steps.filter(({ status }) => status === 'done').length
  for (const step of steps) if (step.status !== 'blocked') step.status = 'done'
  plan.currentIndex = steps.length
}
