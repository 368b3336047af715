import { runEntry, stepRundown } from '../../../state/memory/conversationMemory'
import { blockPlan } from '../../../state/plan/blockPlan'
import { askToContinue } from '../cards/stepLimit'
import { pauseStopped } from '../cards/stopped'
import type { Drive } from '../drive'
import type { SegmentEnd } from '../segmentResult'
import { askForRecap } from './recap'

/** How many replies of the model one segment handles. */
export const MAX_TURNS = 40
/** How often a run that works alone goes on past the limit. */
export const MAX_AUTO_CONTINUATIONS = 2

const ASK =
  'This run just hit its 40-action limit for this stretch - this call was NOT executed. In a short plain-text message for the user, summarize what you accomplished, what remains unfinished, and anything that was blocking you.'
const MAY_CONTINUE =
  ' If the run continues, your summary is the handoff note the next stretch starts from.'

/** A user may let a run go on as often as they like. */
export const endAtTurnLimit = async (drive: Drive): Promise<SegmentEnd> => {
  const { chat, plan, asking, settingsState, save } = drive
  const mayContinue =
    !settingsState.autonomousMode || (plan.continuations ?? 0) < MAX_AUTO_CONTINUATIONS
  const recap = await askForRecap(drive, 'cap_reached', mayContinue ? ASK + MAY_CONTINUE : ASK)
  // The next stretch may begin by itself, and would no longer know why the run has to pause.
  if (mayContinue && asking.cut()) return pauseStopped(drive)
  const summary = recap || stepRundown(plan)
  if (mayContinue) return askToContinue(drive, MAX_TURNS, summary)

  blockPlan(plan)
  save()
  await chat.remember(runEntry(plan, { outcome: 'cap_reached', summary }))
  await chat.postMessage(
    `I hit my ${MAX_TURNS}-step limit before finishing, so I stopped.\n\n${summary}`,
  )
  return { ok: true, kind: 'message', outcome: 'cap_reached', failureDetail: summary }
}
