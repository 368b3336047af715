import type { AgentView } from '../fallback/agentLoop/fallbackRun'
import type { ToolTurn } from '../modelAccess/toolTurn'

/** What a script decides in place of a model. It may leave out whatever it does not want. */
export type Decision =
  | { text?: string | null; toolCall?: { name: string; args?: object | null } | null }
  | null
  | undefined
export type DecideAction = (view: AgentView) => Promise<Decision>

export const completeDecision = (decision: Decision): ToolTurn => {
  const { text, toolCall } = decision ?? {}
  return {
    text: text ?? '',
    toolCall: toolCall ? { ...toolCall, args: toolCall.args ?? {} } : null,
  }
}

/** Makes a script's decisions whole. */
export const withWholeDecisions = (decide?: DecideAction) =>
  decide && (async (view: AgentView) => completeDecision(await decide(view)))
