import type { AgentStepResult } from '../../../shared/records/agentStep'
import type { Run } from '../../runParts/run'
import { endAsBlocked, endAsDone, endAsStopped, endForProvider } from './endings'
import { createTakeTurn } from './takeTurn'

const MAX_TOOL_CALLS = 40
const TOO_MANY_STEPS = 'I took too many steps without finishing. Stopping so you can take a look.'

/**
 * Carries out a chat's running plan without computer use: on each picture of the screen the model calls one function,
 * and says in words what it wants to click.
 */
export const runAgentLoop = async (run: Run): Promise<AgentStepResult> => {
  const { chat, models, settingsState, debug } = run
  if (settingsState.provider !== 'openai') return endForProvider(chat)
  const takeTurn = createTakeTurn(run)

  for (let turn = 0; ; turn++) {
    if (models.runStop.isRunStopped()) return endAsStopped(run)
    const { plan } = await chat.read()
    if (plan?.status !== 'running') return { ok: false, error: 'No running plan.' }
    const { steps, currentIndex } = plan
    if (currentIndex >= steps.length) {
      debug('agent.done', { steps: steps.length })
      return endAsDone(chat, plan)
    }
    if (turn === MAX_TOOL_CALLS) {
      debug('agent.capReached', { calls: turn })
      return endAsBlocked(chat, plan, 'cap_reached', TOO_MANY_STEPS)
    }
    const end = await takeTurn(plan, turn)
    if (end) return end
  }
}
