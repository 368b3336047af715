import type { AgentStep } from '../../shared/records/agentStep'
import { runAgentLoop } from '../fallback/agentLoop'
import { runApprovedActions } from '../fallback/agentLoop/runApprovedActions'
import { goalOf } from '../state/memory/conversationMemory'
import type { Driving } from './driving'
import type { RunCtx } from './runCtx'

/** Drives a plan with computer use switched off. The desktop is the user's again when the step is over. */
export const createRunFallback = ({ driving }: { driving: Pick<Driving, 'begin'> }) => ({
  runFallback: async (ctx: RunCtx, conversationId: string) => {
    await driving.begin()
    await tellTask(ctx, conversationId)
    return runAgentLoop(ctx, conversationId)
  },
  /** The user has allowed what the loop held back. */
  continueFallback: async (ctx: RunCtx, { conversationId, approvedActions = [] }: AgentStep) => {
    await driving.begin()
    return runApprovedActions(ctx, conversationId, approvedActions)
  },
})

/** The plan has only an outline of a saved task, and this loop's model cannot load the rest. But it reads the chat. */
const tellTask = async ({ storage, loadProjects }: RunCtx, conversationId: string) => {
  const { plan, projectId } = await storage.getConversation(conversationId)
  const projects = await loadProjects?.({ projectId, platform: process.platform })
  const task = plan && projects?.findTaskInText(goalOf(plan))
  if (!task) return
  const text = `The saved task "${task.name}" says this, unless the user has changed it above:\n${task.instructions}`
  await storage.appendMessage({ conversationId, role: 'tool', text })
}
