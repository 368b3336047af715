import { onlyGiven } from '../../shared/onlyGiven'
import type { Plan } from '../../shared/records/plan'
import { createCuaLoop } from '../computerUse/loop/cuaLoop'
import { changesText } from '../computerUse/loop/model/describeRun'
import { escalatePlan } from '../computerUse/loop/model/runTier'
import type { LoopOptions } from '../computerUse/loop/openDrive'
import type { Ended } from '../planner/goalReached'
import { withWholeReplies } from './givenDriver'
import { type RunContext as GivenRun, runOf } from './runOf'

export { userActionChoices } from '../computerUse/loop/cards/userAction'
export { markAllStepsDone } from '../computerUse/loop/endings/done'
export { MAX_AUTO_CONTINUATIONS, MAX_TURNS } from '../computerUse/loop/endings/turnLimit'
export {
  canEscalate,
  runTier,
  usesAnthropicDriver,
} from '../computerUse/loop/model/runTier'
export { STALL_LIMIT } from '../computerUse/loop/replies/stuckWatch'
export {
  BACKOFF_MS,
  backoffAtTop,
  backoffMs,
  sizeWaits,
} from '../computerUse/loop/replies/waitBackOff'
export { describeFunctionCall } from '../computerUse/tools/osTools'
export { isOutOfCredits } from '../modelAccess/modelErrors'
export { MAX_REPLANS } from '../planner/replanStuckRun'

export type RunContext = GivenRun &
  Omit<LoopOptions, 'makeDriver'> & { makeDriver?: Parameters<typeof withWholeReplies>[0] }

export const loop = createCuaLoop()
export const addLiveNote = loop.addLiveNote
export const releaseRun = loop.releaseRun

/** Drives the chat's plan to its next card, or to its end. */
export const runCuaLoop = async (context: RunContext, conversationId: string) => {
  const { makeDriver, verifyDoneEnabled, requestStructuredJson, judgeEnd } = context
  return loop.runCuaLoop({
    ...(await runOf({ ...NO_MODEL, ...onlyGiven(context) }, conversationId)),
    makeDriver: makeDriver && withWholeReplies(makeDriver),
    verifyDoneEnabled,
    judgeEnd: judgeEnd ?? (requestStructuredJson ? undefined : judgeBySteps),
  })
}

/** Hands a run over to the deeper model. Its plan may have neither a position nor any lines yet. */
export const escalateTier = (
  plan: { steps: object[]; currentIndex?: number },
  reason: Parameters<typeof escalatePlan>[1],
) => {
  const complete = plan as Plan
  complete.currentIndex ??= 0
  for (const step of complete.steps) step.activities ??= []
  escalatePlan(complete, reason)
}

/** What the user changed in a goal. What is no list counts as nothing. */
export const amendmentsBlock = (amendments?: unknown, runNotes?: unknown) =>
  changesText(listIn(amendments), listIn(runNotes))
const listIn = (given: unknown) => (Array.isArray(given) ? given : [])

/** Whether a line of a stored plan says that its run waits after a Stop, or for credits. It may be of an earlier version. */
export const isPauseLabel = (label: string) =>
  ['Stopped by you', 'Out of credits'].some((start) => label.startsWith(start))

const noModel = () => Promise.reject(new Error('This run has no model.'))
const NO_MODEL = { postModelRequest: noModel, requestStructuredJson: noModel }

/**
 * Judges the end of a run where no other model can be asked. Its goal counts as reached if all steps are marked, or if
 * something was done by a model that marks none.
 */
const judgeBySteps = ({ plan: { steps, currentIndex, hasActed = false } }: Ended) => {
  const isReached = currentIndex >= steps.length || (currentIndex === 0 && hasActed)
  return { isReached, missing: '' }
}
