import type { AgentStepResult, HeldAction } from '../../../shared/records/agentStep'
import type { Run } from '../../runParts/run'
import { patchLogContext } from '../../state/debugLog'
import { addActionLine, settleAction } from './actionLine'
import { runAgentLoop } from './agentLoop'
import { operate } from './operate'

const ABSENT_ADVICE =
  "Look again and try a different approach, or call reportBlocked if it isn't reachable."

/** Does what the user has just allowed, and goes on with the plan. */
export const runApprovedActions = async (
  run: Run,
  actions: HeldAction[],
): Promise<AgentStepResult> => {
  const { plan } = await run.chat.read()
  if (plan?.status !== 'running' || plan.currentIndex >= plan.steps.length) {
    return { ok: false, error: 'Approved actions but no plan step is awaiting them.' }
  }
  patchLogContext({ _run: plan.runId ?? null, _step: plan.currentIndex, _phase: 'agent' })
  const [first] = actions
  const line = first && (await addActionLine(run.chat, plan, first))
  const outcome = await operate(run, plan, actions)
  await settleAction(run, { plan, line, outcome, advice: ABSENT_ADVICE })
  return runAgentLoop(run)
}
