import type { AgentStepResult } from '../../../shared/records/agentStep'
import { isStop } from '../../modelAccess/modelErrors'
import { unlessLeftBehind, whileLasting } from '../../runParts/leftBehind'
import { endAsBlocked, endAsStopped, endAtLastStep, endForProvider } from './endings'
import type { FallbackRun } from './fallbackRun'
import { createLookAndAct } from './lookAndAct'

const MAX_TOOL_CALLS = 40
const TOO_MANY_STEPS = 'I took too many steps without finishing. Stopping so you can take a look.'

/**
 * Carries out a chat's running plan without computer use: on each picture of the screen the model calls one function,
 * and says in words what it wants to click. What the user has allowed at a card is done first.
 */
export const driveFallback = async (
  run: FallbackRun,
  doFirst: (run: FallbackRun) => Promise<void> = async () => {},
): Promise<AgentStepResult> => {
  let isOver = false
  const lent = whileLasting(run, () => isOver)
  const working = doFirst(lent).then(() => driveToEnd(lent))
  const end = await unlessLeftBehind(run, working).catch((error) => {
    if (isStop(error) || run.models.runStop.isRunStopped()) return null
    throw error
  })
  isOver = true
  return end ?? endAsStopped(run)
}

const driveToEnd = async (run: FallbackRun): Promise<AgentStepResult> => {
  const { chat, models, settingsState, decideAction, debug } = run
  if (settingsState.provider !== 'openai' && !decideAction) return endForProvider(chat)
  const lookAndAct = createLookAndAct(run)

  for (let calls = 0; ; calls++) {
    if (models.runStop.isRunStopped()) return endAsStopped(run)
    const { plan } = await chat.read()
    if (plan?.status !== 'running') return { ok: false, error: 'No running plan.' }
    const { steps, currentIndex } = plan
    if (currentIndex >= steps.length) return endAtLastStep(run, plan)
    if (calls === MAX_TOOL_CALLS) {
      debug('agent.capReached', { calls })
      return endAsBlocked(chat, plan, 'cap_reached', TOO_MANY_STEPS)
    }
    const end = await lookAndAct(plan, calls)
    if (end) return end
  }
}
