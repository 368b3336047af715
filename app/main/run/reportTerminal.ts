import type { AgentStepResult } from '../../shared/records/agentStep'
import type { RunReports } from '../account/reports/runReports'
import type { Run } from '../runParts/run'
import { summarizeError } from '../state/debugLog'

export type ReportTerminal = ReturnType<typeof createReportTerminal>

/** Tells the service how a run has ended, once. Until then it is told whenever the run waits for its user. */
export const createReportTerminal =
  ({ reportRun }: Pick<RunReports, 'reportRun'>) =>
  async (
    { chat, account, debug }: Pick<Run, 'chat' | 'account' | 'debug'>,
    result: AgentStepResult,
  ) => {
    const logFailure = (error: unknown) =>
      debug('runReport.failed', { error: summarizeError(error).message })

    const outcome = reportedOutcome(result)
    if (!outcome) return
    try {
      const { plan } = await chat.read()
      if (!plan) return
      const reportedAt = outcome === 'paused' ? null : new Date().toISOString()
      if (plan.warehouse && reportedAt) plan.warehouse.reportedAt = reportedAt
      // The report comes first, since the program may end at any moment. Nobody waits for the service.
      reportRun({ plan, outcome, account }).catch(logFailure)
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

/** Null for a run that has not really begun. */
const reportedOutcome = (result: AgentStepResult) => {
  if (!result.ok) return null
  if ('outcome' in result && result.outcome) return result.outcome
  return result.kind === 'needsApproval' ? 'paused' : null
}
