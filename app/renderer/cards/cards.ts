import type { PauseCard, Pending } from '../../shared/records/agentStep'
import type { Plan } from '../../shared/records/plan'
import type { PageSettingsActs } from '../settings/pageSettings'
import { type Answers, type CardKind, cardAnswer, pauseCardFor } from './approvalDispatch'
import type { createConnectorCards } from './connectorCards'
import {
  capQuestion,
  destinationQuestion,
  safetyQuestion,
  signInQuestion,
  stoppedQuestion,
  yourTurnQuestion,
} from './pauseQuestions'
import { createPlanCard } from './planCard'
import type { PromptDecision } from './promptDecision'
import type { Question } from './question'

type Dependencies = {
  promptDecision: PromptDecision
  promptConnectorApproval: ReturnType<typeof createConnectorCards>
  persistSetting: PageSettingsActs['persistSetting']
}
/** With null the user has declined. */
type Answered = Promise<Answers[CardKind] | null>
type PauseCards = Record<
  ReturnType<typeof pauseCardFor>,
  (pause: PauseCard, isAutonomous: boolean) => Answered
>

export type Cards = ReturnType<typeof createCards>

/** The cards for all that the agent may wait for. */
export const createCards = (dependencies: Dependencies) => {
  const { promptDecision, promptConnectorApproval, persistSetting } = dependencies

  const pick = async <Value>(question: Question<Value | false>) =>
    (await promptDecision(question)).picked || null

  const pickOrWrite = async (question: Question<boolean | { choice: string }>) => {
    const { picked, note } = await promptDecision(question)
    return cardAnswer(picked, note)
  }
  const askForPlan = async (plan: Plan) => {
    const { question, offScreen } = createPlanCard(plan)
    const { picked, note } = await promptDecision(question)
    // Whatever was picked: words come with "Run this plan", and are not meant for it.
    if (note) return { revise: note }
    // First, so that the run already finds it.
    if (picked === 'run-always') {
      await persistSetting({ autonomousMode: true }).catch(console.error)
    }
    return picked ? { offScreen: offScreen.value } : null
  }

  const PAUSE_CARDS: PauseCards = {
    credentialDestination: (pause) => pick(destinationQuestion(pause.credentialDestination)),
    credentialRequest: (pause) => pickOrWrite(signInQuestion(pause.credentialRequest?.service)),
    userAction: ({ userActionRequest: asked }) =>
      pickOrWrite(yourTurnQuestion(asked?.action, asked?.choices)),
    connector: async ({ connectorApproval: call }) => (call ? promptConnectorApproval(call) : null),
    stopped: ({ outOfCredits }, isAutonomous) =>
      pickOrWrite(stoppedQuestion(Boolean(outOfCredits), isAutonomous)),
    capContinue: () => pickOrWrite(capQuestion()),
    safety: ({ actions, safetyChecks }) => pick(safetyQuestion(actions, safetyChecks)),
  }

  return (pending: Pending, isAutonomous: boolean): Answered => {
    if (pending.kind === 'needsPlanApproval') return askForPlan(pending.plan)
    if (pending.kind === 'planningStopped') {
      return pickOrWrite(stoppedQuestion(Boolean(pending.outOfCredits), isAutonomous))
    }
    return PAUSE_CARDS[pauseCardFor(pending)](pending, isAutonomous)
  }
}
