import { z } from 'zod'
import type { PendingBatch } from '../../../../shared/records/runState'
import { CuaActionSchema } from '../../../modelAccess/interfaces/cuaAction'
import type { ComputerCall } from '../../../modelAccess/interfaces/responsesReply'
import { mapCuaBatch } from '../../actionMapper'
import type { Drive } from '../drive'
import { amendmentsBlock } from '../model/freshStart'
import { runBatch } from '../replies/batch'
import type { SegmentEnd } from '../segmentResult'
import type { Telling } from '../tellModel'
import { RESUME_ETA_SECONDS } from './answerCall'
import { pauseOnCard } from './pause'

/** Asks whether actions may run that the model's provider has doubts about. */
export const askForApproval = async (
  drive: Drive,
  { callId, actions, pendingSafetyChecks }: ComputerCall,
): Promise<SegmentEnd> => {
  const messages = pendingSafetyChecks.flatMap(({ message }) => message || [])
  drive.debug('cua.needsApproval', { checks: codesOf(pendingSafetyChecks) })
  const { ok, kind } = await pauseOnCard(drive, {
    payload: {
      pendingCallId: callId,
      pendingActions: actions,
      pendingChecks: pendingSafetyChecks,
    },
    label: `Awaiting approval: ${codesOf(pendingSafetyChecks).join(', ')}`,
    record: `This step needs your approval before it runs (${messages.join('; ')}).`,
  })
  return { ok, kind, actions: mapCuaBatch(actions).inputActions, safetyChecks: messages }
}
export const codesOf = (checks: ComputerCall['pendingSafetyChecks']) =>
  checks.map(({ id, code }) => code || id)

const ActionsSchema = z.array(CuaActionSchema).catch([])

/** Runs the actions that the user has approved. */
export const runApproved = async (
  drive: Drive,
  { pendingCallId, pendingActions, pendingChecks }: PendingBatch,
): Promise<Telling> => {
  drive.emitStatus('Resuming after approval…', RESUME_ETA_SECONDS)
  const outcome = await runBatch(drive, ActionsSchema.parse(pendingActions))
  // Only the provider may know the conversation by now, and nobody what the model has heard.
  const note = drive.talk.reply() ? undefined : amendmentsBlock([], drive.plan.runNotes)
  return {
    place: 'resume',
    note,
    computerCall: { callId: pendingCallId, outcome, acknowledgedSafetyChecks: pendingChecks },
  }
}
