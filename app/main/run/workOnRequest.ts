import type { AgentStep, AgentStepResult, FailedStep } from '../../shared/records/agentStep'
import type { NonSecretSettings } from '../../shared/records/settings'
import { missingKeyError } from '../modelAccess/callModel'
import { isStop } from '../modelAccess/modelErrors'
import type { Chat } from '../runParts/chat'
import type { OpenRun } from '../runParts/openRun'
import type { Run } from '../runParts/run'
import type { ScheduledRunResult } from '../schedule/engine/runResults'
import type { OverlayController } from '../shell/overlayWindow/overlayWindow'
import type { TrayController, TrayState } from '../shell/trayIcon'
import { type Debug, summarizeError } from '../state/debugLog'
import type { Settings } from '../state/settings/settings'
import type { Driving } from './driving'
import type { CloseFailedRun } from './failure/closeFailedRun'
import type { ExplainFailure } from './failure/explainFailure'
import { isWaiting } from './planCard'
import type { RunAgentStep } from './runAgentStep'
import { trayStateForResult } from './trayState'

type Dependencies = {
  settings: Pick<Settings, 'getNonSecret' | 'getApiKey' | 'unlockApiKey'>
  overlay: Pick<OverlayController, 'clearPlan'>
  tray: Pick<TrayController, 'setState'>
  driving: Pick<Driving, 'begin' | 'end'>
  openRun: OpenRun
  runAgentStep: RunAgentStep
  explainFailure: ExplainFailure
  closeFailedRun: CloseFailedRun
  debug: Debug
}
type Worked = {
  result: AgentStepResult
  /** What the schedule learns that has started the run. */
  runResult: ScheduledRunResult
  trayState: TrayState
}
export type WorkOnRequest = ReturnType<typeof createWorkOnRequest>

/** Does what a request asks for. Where that fails, the result says why, and the run that it has broken off is closed. */
export const createWorkOnRequest = (dependencies: Dependencies) => {
  const { settings, overlay, tray, driving, openRun, runAgentStep } = dependencies
  const { explainFailure, closeFailedRun, debug } = dependencies

  /** Fails before the answer to a card is spent on a run that could not ask its model. */
  const unlockModel = async (request: AgentStep, { provider }: NonSecretSettings) => {
    // It takes no key to say no to a card.
    const isRefusal = request.declinePlan || request.declineAutomation
    if (!isRefusal) await settings.unlockApiKey(provider)
    // The user may have chosen another provider since the card came.
    const isKeyNeeded = goesOnFromCard(request)
    if (isKeyNeeded && !(await settings.getApiKey(provider))) throw missingKeyError(provider)
  }

  const begin = (request: AgentStep, { autonomousMode }: NonSecretSettings) => {
    const { userText, approveAutomation, autonomous } = request
    const isApproved = allowsActing(request)
    const runsAtOnce = userText && (autonomous || autonomousMode)
    tray.setState(isApproved || runsAtOnce ? 'working' : 'thinking')
    // The small window would open on what the chat had planned before.
    if (userText) overlay.clearPlan()
    // Nobody knows yet whether a new goal needs the desktop.
    if (isApproved) void driving.begin({ forRun: approveAutomation !== true })
  }

  const explain = async (error: unknown, request: AgentStep, run?: Run): Promise<FailedStep> => {
    const { conversationId, scheduledTaskId } = request
    const { settingsState = settings.getNonSecret(), account = null } = run ?? {}
    const scheduled = Boolean(scheduledTaskId)
    const failed = {
      ok: false,
      ...(await explainFailure(error, { settingsState, account, scheduled })),
    } as const
    const isStopped = isStop(error)
    if (!isStopped && (await isUntaken(request, run))) return { ...failed, isStillAsked: true }
    await closeFailedRun(error, { conversationId, settingsState, account }).catch((error) =>
      debug('agent.stepEndFailed', summarizeError(error)),
    )
    return isStopped ? { ...failed, errorCode: 'stopped' } : failed
  }

  return async (request: AgentStep): Promise<Worked> => {
    let run: Run | undefined
    try {
      const settingsState = settings.getNonSecret()
      await unlockModel(request, settingsState)
      begin(request, settingsState)
      run = await openRun(request.conversationId)
      const result = await runAgentStep(run, request)
      const runResult = await withOutcome(result, run.chat).catch(() => result)
      return { result, runResult, trayState: trayStateForResult(runResult) }
    } catch (error) {
      // The desktop comes first, since the service may be asked for a minute why it has refused.
      driving.end()
      const result = await explain(error, request, run)
      return {
        result,
        runResult: { ok: false, thrown: error },
        trayState: trayStateForResult(result),
      }
    }
  }
}

/** Whether a card's answer has failed before anything came of it, as where the keyring stays locked. */
const isUntaken = async (request: AgentStep, run?: Run) => {
  if (!run) return goesOnFromCard(request)
  if (request.approvePlan !== true) return false
  const chat = await run.chat.read().catch(() => null)
  // The approval is saved before the run begins.
  return chat !== null && isWaiting(chat.plan)
}

/** Whether the user has allowed a plan, or what a run waits for. */
export const allowsActing = ({ approvePlan, approveAutomation }: AgentStep) =>
  approvePlan === true || approveAutomation === true

/** Whether the user has answered a card, and not with a no. */
const goesOnFromCard = ({
  approvePlan,
  revisePlan,
  approveAutomation,
  resumePlanning,
}: AgentStep) => Boolean(approvePlan || revisePlan || approveAutomation || resumePlanning)

/** A run without computer use says only in its chat's memory how it has ended. */
const withOutcome = async (result: AgentStepResult, chat: Chat): Promise<AgentStepResult> => {
  if (!result.ok || result.kind !== 'message' || result.outcome) return result
  const { plan, memory } = await chat.read()
  const last = memory.at(-1)
  const isOfRun = last?.kind === 'run' && last.runId === (plan?.runId ?? null)
  return isOfRun ? { ...result, outcome: last.outcome } : result
}
