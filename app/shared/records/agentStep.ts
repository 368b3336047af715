import type { RunOutcome } from './conversation'
import type { Plan } from './plan'
import type { ConnectorApproval, CredentialDestination } from './runStage'

/** What a page asks of the agent in one chat: a goal, or the answer to the card on which the last step ended. */
export type AgentStep = { conversationId: string } & Partial<Goal & PlanAnswer & PauseAnswer>

type Goal = {
  userText: string
  /** The saved task whose instructions are the goal. */
  invokedTaskId: string
  /** The schedule that has started this. The nonce tells its starts apart. */
  scheduledTaskId: string
  fireNonce: string
  /** All approvals are granted in advance, for this step alone. */
  autonomous: boolean
  /** Plans the goal again after its planning was stopped. */
  resumePlanning: boolean
}
type PlanAnswer = {
  approvePlan: boolean
  /** Operations of connections that the user wants done on the screen. */
  offScreen: { connector: string; operation: string }[]
  /** The change that the user wants. */
  revisePlan: string
  declinePlan: boolean
}
type PauseAnswer = {
  approveAutomation: boolean
  declineAutomation: boolean
  userNote: string
  /** The login may be used in all windows of the application. */
  credentialScope: 'app'
  connectorDecision: NonNullable<ConnectorApproval['decision']>
  approvedActions: HeldAction[]
}
/** Something to be done on the desktop once the user allows it. The page hands it back as it came. */
export type HeldAction = { type: string; [field: string]: unknown }

/** How a step ended. */
export type AgentStepResult = FailedStep | ({ ok: true } & (Talk | Done | Pending))
/** The user has to decide something before it goes on. */
export type Pending = PlanCard | PausedPlanning | PauseCard

const PENDING_KINDS: Record<Pending['kind'], true> = {
  needsPlanApproval: true,
  needsApproval: true,
  planningStopped: true,
}
export const isPending = (result: {
  ok: boolean
  kind?: string
}): result is { ok: true } & Pending => result.ok && Object.hasOwn(PENDING_KINDS, result.kind ?? '')

/** The end of a step after which the user is asked for something. */
export type AskingResult = { ok: true; autonomous?: true } & (Pending | SetupCard)
export const asksUser = (result: AgentStepResult): result is AskingResult =>
  isPending(result) || (result.ok && result.kind === 'connectorSetup')

export type FailedStep = {
  ok: false
  /** One sentence for the user. The chat has it too. */
  error: string
  /** What the user can do about it, where the sentence itself does not say so. */
  advice?: string
  /** The card whose answer this was still waits: nothing has begun. */
  isStillAsked?: true
  errorCode?: 'stopped' | 'velmo_no_credits' | 'velmo_signed_out' | 'velmo_unverified' | null
}
type Talk =
  | {
      kind: 'message'
      outcome?: RunOutcome
      failureDetail?: string
      /** The model has given the rest back to the user. */
      handback?: true
      handbackMessage?: string
    }
  | SetupCard
type SetupCard = { kind: 'connectorSetup'; setup: ConnectorSetup }
type Done = {
  kind: 'done'
  outcome?: 'done'
  /** What the run leaves behind may serve later ones. */
  recordable?: boolean
  verifiedEvidence?: string | null
  summary?: string
}
type PlanCard = {
  kind: 'needsPlanApproval'
  plan: Plan
  /** What the user has chosen on the card to have done on the screen. */
  offScreen?: AgentStep['offScreen']
  /** The change whose planning was stopped. */
  revisionStopped?: string
  outOfCredits?: true
}
export type PausedPlanning = {
  kind: 'planningStopped'
  goal: string
  invokedTaskId?: string
  scheduledTaskId?: string
  autonomous?: true
  outOfCredits?: true
}
export type PauseCard = { kind: 'needsApproval'; actions: HeldAction[] } & PauseFields
/** What the run waits for. Where there are several, the page asks for the first of them. */
type PauseFields = {
  credentialDestination?: CredentialDestination
  credentialRequest?: { service: string }
  userActionRequest?: { action: string; choices?: string[] }
  connectorApproval?: ConnectorApproval
  stoppedByUser?: true
  outOfCredits?: true
  capContinue?: { summary: string; continuations?: number }
  /** Why the provider holds the actions. */
  safetyChecks?: string[]
}

/** A connection that the chat is about to set up or to change. */
export type ConnectorSetup = {
  type: 'api' | 'mcp'
  name: string
  /** Documentation of an API. */
  urls: string[]
  /** The address of an MCP server. */
  url: string
  notes: string
  /** The connection to change. Empty for a new one. */
  existing: string
}
