import type { AgentStepResult, HeldAction } from '../../../shared/records/agentStep'
import { appInFront } from '../../desk/appInFront'
import { patchLogContext } from '../../state/debugLog'
import { isSameWindow } from '../../windows/sameWindow'
import { addActionLine, settleAction } from './actionLine'
import { driveFallback } from './agentLoop'
import type { FallbackRun } from './fallbackRun'
import { operate } from './operate'

const ABSENT_ADVICE =
  "Look again and try a different approach, or call reportBlocked if it isn't reachable."

const ELSEWHERE = {
  ok: false,
  error: 'The user has allowed it, but another window is in front by now: nothing was done.',
} as const

/** Does what the user has just allowed, and goes on with the plan. */
export const runApprovedActions = async (
  run: FallbackRun,
  actions: HeldAction[],
): Promise<AgentStepResult> => {
  const { plan } = await run.chat.read()
  if (plan?.status !== 'running' || plan.currentIndex >= plan.steps.length) {
    return { ok: false, error: 'Approved actions but no plan step is awaiting them.' }
  }
  patchLogContext({ _run: plan.runId ?? null, _step: plan.currentIndex, _phase: 'agent' })
  const { heldFor } = plan
  plan.heldFor = null
  const isThere = isSameWindow(heldFor, await run.desk.activeWindowInfo())
  // The user has turned to another program, and the next keys are for what the model sees there.
  if (!isThere) plan.activeApp = (await appInFront(run.desk, plan.activeApp)) ?? undefined
  const [first] = actions
  const line = first && (await addActionLine(run.chat, plan, first))
  const outcome = isThere ? await operate(run, plan, actions) : ELSEWHERE
  await settleAction(run, { plan, line, outcome, advice: ABSENT_ADVICE })
  return driveFallback(run)
}
