import { joinGiven } from './joinGiven'
import type { AgentStep, AgentStepResult, AskingResult } from './records/agentStep'

/** The question to ask again, since its answer has come to nothing. Null where it has come to something. */
export const askedAgain = (
  asked: AskingResult,
  answer: AgentStep,
  result: AgentStepResult,
): AskingResult | null => {
  if (result.ok) return askedAboutSamePlan(asked, result)
  if (!(result.isStillAsked || isPlanning(answer))) return null
  // Nothing about the plan has changed.
  if (asked.kind === 'needsPlanApproval') {
    const { kind, plan, offScreen } = asked
    return { ok: true, kind, plan, offScreen }
  }
  if (asked.kind !== 'planningStopped' || result.isStillAsked) return asked
  // The chat has what was written on the card, and the next attempt has to know it, too.
  return { ...asked, goal: joinGiven([asked.goal, answer.userNote]), outOfCredits: undefined }
}

/** The user may only have asked something about the plan, or stopped the change. What they chose on its card holds on. */
const askedAboutSamePlan = (asked: AskingResult, result: AgentStepResult): AskingResult | null => {
  if (asked.kind !== 'needsPlanApproval') return null
  if (!result.ok || result.kind !== 'needsPlanApproval') return null
  const { runId, amendments } = result.plan
  const isSame = runId === asked.plan.runId && amendments.length === asked.plan.amendments.length
  return isSame ? { ...result, offScreen: asked.offScreen } : null
}

/** Planning that fails has changed nothing. For a scheduled task, perhaps nobody is there to try again. */
const isPlanning = ({ revisePlan, resumePlanning, scheduledTaskId }: AgentStep) =>
  revisePlan !== undefined || (resumePlanning === true && !scheduledTaskId)
