import { driveFallback } from '../fallback/agentLoop/agentLoop'
import type { FallbackRun } from '../fallback/agentLoop/fallbackRun'
import { type RunContext, runOf } from './runOf'

type Context = RunContext & Pick<FallbackRun, 'decideAction'>

/** Carries out a chat's running plan without computer use. Its marked steps say what it has come to. */
export const runAgentLoop = async (context: Context, conversationId: string) => {
  await context.beginDrive?.()
  const { decideAction } = context
  const run = await runOf({ ...context, requestStructuredJson: believeSteps }, conversationId)
  return driveFallback({ ...run, decideAction })
}
const believeSteps = async () => ({ ok: true, data: { reached: true } }) as never
