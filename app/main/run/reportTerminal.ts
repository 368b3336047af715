import type { AgentStepResult } from '../../shared/records/agentStep'
import type { RunReports } from '../account/reports/runReports'
import type { Run } from '../runParts/run'
import { summarizeError } from '../state/debugLog'

export type ReportTerminal = ReturnType<typeof createReportTerminal>

/** Tells the service how a run has ended, once. Of a run that waits for its user it hears too, until the end is known. */
export const createReportTerminal =
  ({ reportRun }: Pick<RunReports, 'reportRun'>) =>
  async ({ chat, debug }: Pick<Run, 'chat' | 'debug'>, result: AgentStepResult) => {
    const logFailure = (error: unknown) =>
      debug('runReport.failed', { error: summarizeError(error).message })

    const outcome = outcomeOf(result)
    if (!outcome) return
    try {
      const { plan } = await chat.read()
      if (!plan) return
      const reportedAt = outcome === 'paused' ? null : new Date().toISOString()
      if (plan.warehouse && reportedAt) plan.warehouse.reportedAt = reportedAt
      // First, since the program may end at any moment. The service may take its time.
      reportRun({ plan, outcome }).catch(logFailure)
      if (!reportedAt) return
      const marked = await chat.changePlan(({ warehouse }) => {
        if (warehouse) warehouse.reportedAt = reportedAt
        return warehouse !== null
      })
      if (marked) chat.showPlan(marked)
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
