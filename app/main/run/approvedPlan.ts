import type { AgentStepResult } from '../../shared/records/agentStep'
import type { Plan } from '../../shared/records/plan'
import { canUseComputer } from '../computerUse/loop/model/runTier'
import type { Run } from '../runParts/run'
import { noteBegunHere } from '../runParts/runsBegunHere'

/** Carries out the running plan of a chat, up to its end or the next card. */
export type RunPlan = (run: Run) => Promise<AgentStepResult>
export type RunApproved = ReturnType<typeof createRunApproved>

/** Begins the run of a plan that the user has approved, or for which their settings ask no approval. */
export const createRunApproved =
  ({ runCua, runFallback }: { runCua: RunPlan; runFallback: RunPlan }) =>
  async (run: Run, plan: Plan) => {
    noteBegunHere(plan.warehouse?.id)
    const approved: Plan = { ...plan, approved: true, status: 'running', cua: null }
    await run.chat.savePlan(approved)
    return usesComputer(run) ? runCua(run) : runFallback(run)
  }

export const usesComputer = ({
  settingsState,
}: {
  settingsState: Pick<Run['settingsState'], 'provider' | 'useComputerUse'>
}) => settingsState.useComputerUse && canUseComputer(settingsState)
