import type { AgentStepResult } from '../../shared/records/agentStep'
import type { RunReports } from '../account/reports/runReports'
import { summarizeError } from '../state/debugLog'
import type { RunCtx } from './runCtx'

export type ReportTerminal = ReturnType<typeof createReportTerminal>

/** Tells the service how a run has ended, once. Of a run that waits for its user it hears too, until the end is known. */
export const createReportTerminal =
  ({ reportRun }: Pick<RunReports, 'reportRun'>) =>
  async (
    { storage, emitPlan, debug }: Pick<RunCtx, 'storage' | 'emitPlan' | 'debug'>,
    conversationId: string,
    result: AgentStepResult,
  ) => {
    const logFailure = (error: unknown) =>
      debug('runReport.failed', { error: summarizeError(error).message })

    const outcome = outcomeOf(result)
    if (!outcome) return
    try {
      if (outcome !== 'paused') {
        const stamped = await storage.changeConversationPlan({
          conversationId,
          apply: ({ warehouse }) => {
            if (warehouse) warehouse.reportedAt = new Date().toISOString()
            return warehouse !== null
          },
        })
        if (stamped) emitPlan(stamped)
      }
      const { plan } = await storage.getConversation(conversationId)
      // The service may take its time.
      if (plan) reportRun({ plan, outcome }).catch(logFailure)
    } catch (error) {
      logFailure(error)
    }
  }

/** None for a run that has not really begun. */
const outcomeOf = (result: AgentStepResult) => {
  if (!result.ok) return null
  if ('outcome' in result && result.outcome) return result.outcome
  return result.kind === 'needsApproval' ? 'paused' : null
}
