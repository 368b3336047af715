import type { AgentStep } from '../../shared/records/agentStep'
import { runAgentLoop } from '../fallback/agentLoop'
import { runApprovedActions } from '../fallback/agentLoop/runApprovedActions'
import type { Driving } from './driving'
import type { RunCtx } from './runCtx'

/** Drives a plan with computer use switched off. The desktop is the user's again when the step is over. */
export const createRunFallback = ({ driving }: { driving: Pick<Driving, 'begin'> }) => ({
  runFallback: async (ctx: RunCtx, conversationId: string) => {
    await driving.begin()
    return runAgentLoop(ctx, conversationId)
  },
  /** The user has allowed what the loop held back. */
  continueFallback: async (ctx: RunCtx, { conversationId, approvedActions = [] }: AgentStep) => {
    await driving.begin()
    return runApprovedActions(ctx, conversationId, approvedActions)
  },
})
