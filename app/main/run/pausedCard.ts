import type { AgentStep, AgentStepResult } from '../../shared/records/agentStep'
import type { Plan } from '../../shared/records/plan'
import type { PausedStage } from '../../shared/records/runStage'
import type { CuaLoop } from '../computerUse/loop/cuaLoop'
import { PICKED_ANSWER } from '../runParts/chat'
import type { Run } from '../runParts/run'
import { SaveError } from '../state/files/diskErrors'
import { runEntry, stepRundown } from '../state/memory/conversationMemory'
import { blockPlan } from '../state/plan/blockPlan'
import { nameRunInLog } from '../state/plan/nameRunInLog'
import { blockedStage } from '../state/plan/runStage'
import { addActivity, currentStep } from '../state/plan/stepLines'
import { type RunPlan, usesComputer } from './approvedPlan'
import type { ReportTerminal } from './reportTerminal'
import { UNREAD } from './runCua'

/** Lets a run go on. What the user has answered is kept with the plan, where the run finds it. */
export const createResumeRun =
  ({ runCua }: { runCua: RunPlan }) =>
  async (run: Run, request: AgentStep): Promise<AgentStepResult> => {
    const { plan } = await run.chat.read()
    const { cua } = plan ?? {}
    if (!plan || cua?.status !== 'awaiting_approval') {
      return { ok: false, error: 'Approved an action but nothing is awaiting approval.' }
    }
    if (!takeChoice(cua, request)) {
      return { ok: false, error: 'The connection card needs an answer.' }
    }
    const note = request.userNote?.trim()
    const runNote = note && runNoteFor(cua, note)
    if (runNote) {
      cua.userNote = note
      plan.runNotes = [...(plan.runNotes ?? []), runNote]
    }
    try {
      await run.chat.savePlan(plan)
      if (runNote) await run.chat.write(note, isPicked(cua, note) ? [PICKED_ANSWER] : [])
    } catch (error) {
      if (!(error instanceof SaveError)) throw error
      // On a full disk the card waits on, until its answer can be saved.
      return { ok: false, error: error.message, isStillAsked: true }
    }
    nameRunInLog(plan, { _phase: 'cua' })
    return runCua(run)
  }

/** Keeps what the user has chosen on a card that lets them choose. False where they have to, and have not. */
const takeChoice = (cua: PausedStage, { connectorDecision, credentialScope }: AgentStep) => {
  if ('credentialDestination' in cua && credentialScope === 'app') {
    cua.credentialDestination.appWide = true
  }
  if (!('connectorApproval' in cua)) return true
  if (!connectorDecision || !DECISIONS.includes(connectorDecision)) return false
  cua.connectorApproval.decision = connectorDecision
  return true
}
const DECISIONS = ['once', 'always', 'screen', 'key']

/** What the model is told of the user's words whenever the run starts anew. Empty for a card that takes no words. */
const runNoteFor = (cua: PausedStage, note: string) => {
  const answered = (asked: string) => `You asked: ${asked} - the user answered: ${note}`
  if ('userActionRequest' in cua) return answered(cua.userActionRequest.action)
  if ('credentialRequest' in cua) return answered(`sign in to ${cua.credentialRequest.service}`)
  return 'stoppedByUser' in cua || 'capContinue' in cua ? note : ''
}

const isPicked = (cua: PausedStage, note: string) =>
  'userActionRequest' in cua && cua.userActionRequest.choices?.includes(note) === true

type EndDependencies = {
  releaseRun: CuaLoop['releaseRun']
  reportTerminal: ReportTerminal
}

/** Ends a run that waits for the user, or that nobody carries on. */
export const createEndRun =
  ({ releaseRun, reportTerminal }: EndDependencies) =>
  async (
    run: Pick<Run, 'chat' | 'settingsState' | 'account' | 'debug'>,
  ): Promise<AgentStepResult> => {
    const { chat, debug } = run
    const { plan } = await chat.read()
    const { cua = null } = plan ?? {}
    const isPaused = cua?.status === 'awaiting_approval'
    if (!plan || (!isPaused && plan.status !== 'running')) {
      return { ok: false, error: 'Declined an action but nothing is awaiting approval.' }
    }
    nameRunInLog(plan)
    const stopped = isPaused && 'stoppedByUser' in cua
    const label = stopped ? 'You ended the run' : 'You declined this and stopped the run'
    breakOff(run, plan, label)
    releaseRun(chat.id)
    await chat.savePlan(plan)
    debug('agent.declined', { cua: isPaused, stopped })

    const when = stopped ? 'before finishing' : 'at an approval request'
    if (plan.unheard) await chat.say(UNREAD)
    const summary = `Stopped by the user ${when}.\n${stepRundown(plan)}`
    const entry = runEntry(plan, { outcome: 'user_stopped', summary })
    await chat.answer({ text: 'Stopped.', entry })
    const end = { ok: true, kind: 'message', outcome: 'user_stopped' } as const
    // The service hears of no run without computer use, however it ends.
    if (usesComputer(run)) await reportTerminal(run, end)
    return end
  }

/**
 * Closes a run that waits at a card which no page shows any more. To be called before the chat's next goal: its plan
 * replaces the old one, and nobody could tell any more how that ended.
 */
export const createLeaveRun =
  ({ releaseRun, reportTerminal }: EndDependencies) =>
  async (run: Pick<Run, 'chat' | 'settingsState' | 'account' | 'debug'>) => {
    const { chat, debug } = run
    const left = await chat.changePlan((plan, remember) => {
      if (plan.status !== 'running') return false
      breakOff(run, plan, 'Left waiting - closed for the next goal')
      remember(runEntry(plan, { outcome: 'abandoned', summary: stepRundown(plan) }))
      return true
    })
    if (!left) return
    releaseRun(chat.id)
    debug('agent.runLeft', { runId: left.runId })
    if (left.unheard) await chat.say(UNREAD)
    const end = { ok: true, kind: 'message', outcome: 'abandoned' } as const
    if (usesComputer(run)) await reportTerminal(run, end)
  }

/** Ends a plan in the middle, and says why on the panel. */
const breakOff = (run: Pick<Run, 'settingsState'>, plan: Plan, label: string) => {
  blockPlan(plan)
  addActivity(currentStep(plan), { kind: 'control', label, status: 'failed' })
  // Without computer use a run has a stage only while it waits.
  if (plan.cua) plan.cua = usesComputer(run) ? blockedStage(plan) : null
}
