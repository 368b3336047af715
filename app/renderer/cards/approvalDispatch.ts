import type { AgentStep, PauseCard, PausedPlanning, Pending } from '../../shared/records/agentStep'

type Note = { note: string }
/** What the user can say yes to on each card. Every card can be declined too. */
export type Answers = {
  /** A proposed plan: the user has it changed, or run, and perhaps all later ones too. */
  plan: { revise: string } | 'run' | 'run-always'
  planningStopped: Note
  /** A saved login, about to be typed into a window that is new for it. */
  credentialDestination: 'window' | 'app'
  /** The user signs in by hand. */
  credentialRequest: Note
  /** Something that only the user can do, or answer. */
  userAction: Note
  connector: NonNullable<AgentStep['connectorDecision']>
  stopped: Note
  capContinue: Note
  /** The actions that were held until the user has seen them. */
  safety: true
}
export type CardKind = keyof Answers

/** The agent step that goes on, or the one that ends it all. Planning that was stopped has left nothing to end. */
type Decision = { next: AgentStep } | { decline: AgentStep | null; status: string }

/** Which card asks for what an agent step has ended on. */
export const approvalCardFor = (pending: Pending): CardKind => {
  if (pending.kind === 'needsPlanApproval') return 'plan'
  return pending.kind === 'planningStopped' ? 'planningStopped' : pauseCardFor(pending)
}
/** Which card asks for what a paused run waits for. A login comes first, and a Stop after other questions. */
export const pauseCardFor = (pause: PauseCard): Exclude<CardKind, 'plan' | 'planningStopped'> => {
  if (pause.credentialDestination) return 'credentialDestination'
  if (pause.credentialRequest) return 'credentialRequest'
  if (pause.userActionRequest) return 'userAction'
  if (pause.connectorApproval) return 'connector'
  if (pause.stoppedByUser) return 'stopped'
  return pause.capContinue ? 'capContinue' : 'safety'
}

const TAKES_NOTE: readonly CardKind[] = [
  'planningStopped',
  'credentialRequest',
  'userAction',
  'stopped',
  'capContinue',
]
type Picked = boolean | { choice: string } | 'run' | 'run-always' | null

/**
 * The answer to a card that takes words too. They count more than the option that they came with: under a plan, that
 * is "Run this plan".
 */
export const cardAnswer = (card: CardKind, picked: Picked, typedNote = '') => {
  if (card === 'plan') {
    return typedNote ? { revise: typedNote } : (picked as Answers['plan'] | false)
  }
  if (!picked) return null
  if (!TAKES_NOTE.includes(card)) throw new Error(`The card "${card}" takes no typed note`)
  const choice = typeof picked === 'object' ? picked.choice : ''
  return { note: typedNote || choice }
}

/** What an answer asks of the agent. Without one, the user has declined. */
export const approvalStep = <Card extends CardKind>(
  card: Card,
  answer: Answers[Card] | false | null,
  { conversationId, pending }: { conversationId: string; pending: Pending },
): Decision => {
  const nextStep: NextSteps[Card] = NEXT_STEPS[card]
  if (answer) return { next: { conversationId, ...nextStep(answer, pending) } }
  if (card === 'plan') {
    return { decline: { conversationId, declinePlan: true }, status: 'Plan denied.' }
  }
  if (card === 'planningStopped') return { decline: null, status: 'Stopped.' }
  return { decline: { conversationId, declineAutomation: true }, status: 'Run ended.' }
}

type NextSteps = {
  [Card in CardKind]: (answer: Answers[Card], pending: Pending) => Partial<AgentStep>
}
const saying = ({ note }: Note) => note && { userNote: note }
const resume = (answer: Note) => ({ approveAutomation: true, ...saying(answer) })

const NEXT_STEPS: NextSteps = {
  plan: (answer, pending) => {
    if (typeof answer === 'object') return { revisePlan: answer.revise }
    const offScreen = 'offScreen' in pending ? pending.offScreen : []
    return { approvePlan: true, ...(offScreen?.length && { offScreen }) }
  },
  planningStopped: (answer, pending) => ({
    ...(pending.kind === 'planningStopped' && planAgain(pending)),
    ...saying(answer),
  }),
  credentialDestination: (scope) => ({
    approveAutomation: true,
    ...(scope === 'app' && { credentialScope: scope }),
  }),
  credentialRequest: resume,
  userAction: resume,
  connector: (connectorDecision) => ({ approveAutomation: true, connectorDecision }),
  stopped: resume,
  capContinue: resume,
  safety: (_, pending) => ({
    approveAutomation: true,
    approvedActions: ('actions' in pending && pending.actions) || [],
  }),
}

/** A goal that a schedule has started still belongs to that schedule. Only the mark of its start is used up. */
const planAgain = ({ goal, invokedTaskId, scheduledTaskId, autonomous }: PausedPlanning) => ({
  userText: goal,
  resumePlanning: true,
  ...(invokedTaskId && { invokedTaskId }),
  ...(scheduledTaskId && { scheduledTaskId }),
  ...(autonomous && { autonomous }),
})
