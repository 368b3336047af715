import type { AgentStepResult } from '../../shared/records/agentStep'
import type { Plan } from '../../shared/records/plan'
import { canUseComputer } from '../computerUse/loop/model/runTier'
import { savePlan } from '../state/plan/savePlan'
import type { RunCtx } from './runCtx'

/** Carries the chat's running plan out, up to its end or the next card. */
export type RunPlan = (ctx: RunCtx, conversationId: string) => Promise<AgentStepResult>
export type RunApproved = ReturnType<typeof createRunApproved>

/** Begins the run of a plan that the user has approved, or their settings for them. */
export const createRunApproved =
  ({ runCua, runFallback }: { runCua: RunPlan; runFallback: RunPlan }) =>
  async (ctx: RunCtx, conversationId: string, plan: Plan) => {
    const approved: Plan = { ...plan, approved: true, status: 'running', cua: null }
    await savePlan(ctx, conversationId, approved)
    return usesComputer(ctx) ? runCua(ctx, conversationId) : runFallback(ctx, conversationId)
  }

export const usesComputer = ({ settingsState }: Pick<RunCtx, 'settingsState'>) =>
  settingsState.useComputerUse && canUseComputer(settingsState)
