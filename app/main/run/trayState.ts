import { type AgentStepResult, isPending } from '../../shared/records/agentStep'
import type { RunOutcome } from '../../shared/records/conversation'
import type { TrayState } from '../shell/trayIcon'

/** What the tray shows once a request has come to this. */
export const trayStateForResult = (result: AgentStepResult | null): TrayState => {
  if (!result?.ok) return result?.errorCode === 'stopped' ? 'idle' : 'needs-attention'
  const needsUser =
    // A user who has stopped the planning knows that it waits.
    (isPending(result) && result.kind !== 'planningStopped') ||
    ('handback' in result && result.handback) ||
    ('outcome' in result && !WANTED_ENDS.includes(result.outcome ?? 'done'))
  if (needsUser) return 'needs-attention'
  return result.kind === 'done' ? 'done' : 'idle'
}
/** Nobody has to be told of these. */
const WANTED_ENDS: RunOutcome[] = ['done', 'user_stopped']
