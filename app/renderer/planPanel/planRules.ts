import { lookUp } from '../../shared/lookUp'
import type { Plan, PlanStep } from '../../shared/records/plan'

/** The panel shows only its header, all steps in a line each, or the steps with their logs. */
export type PlanView = 'folded' | 'short' | 'full'

/** A plan with any other status is dim. One that was stored long ago may say that it has failed. */
const TONES = { running: 'accent', done: 'success', blocked: 'error', failed: 'error' }

const listIn = <Entry>(value?: Entry[]): Entry[] => (Array.isArray(value) ? value : [])

/** The plan with a list wherever there has to be one. Other versions may have stored something else there. */
export const withLists = (plan: Plan): Plan => ({
  ...plan,
  steps: listIn(plan.steps).map((step) => ({
    ...step,
    activities: listIn(step.activities).map((line) => ({
      ...line,
      label: String(line.label ?? ''),
      children: listIn(line.children),
    })),
  })),
})

/** The panel shows runs. A plan that awaits approval is read on its card, and one that was declined has never run. */
export const isPlanPinned = (plan: Plan | null): plan is Plan => {
  if (!plan || listIn(plan.steps).length === 0) return false
  return !['awaiting_approval', 'declined'].includes(plan.status)
}

/** Whether nothing more comes of a plan. A plan that was stored long ago may have ended in other ways. */
export const isRunOver = (plan: Plan | null) =>
  plan !== null && plan.status !== 'awaiting_approval' && plan.status !== 'running'

/** What the header says of the run. After a Stop it is not over: Continue carries it on. */
export const planStatusInfo = ({ status, cua }: Plan) => {
  const isWaiting = status === 'running' && cua?.status === 'awaiting_approval'
  const isStopped = isWaiting && 'stoppedByUser' in cua && cua.stoppedByUser
  return isStopped
    ? { label: 'stopped', tone: 'dim', isRunning: false }
    : { label: status, tone: lookUp(TONES, status) ?? 'dim', isRunning: status === 'running' }
}

/** What a step is called on the card of its plan, and later in the panel. */
export const stepName = ({ title }: Pick<PlanStep, 'title'>, at: number) =>
  `${at + 1}. ${title || '(step)'}`

export const replanLabel = ({ replans }: Pick<Plan, 'replans'>) =>
  replans > 0 ? `re-planned ×${replans}` : null

type RunEnd = Pick<Plan, 'status' | 'interruptedAt'>

/**
 * Whether the chat has the run's answer, so that its steps are only for those who ask for them. A run whose program
 * ended has no answer, and only its steps tell of it.
 */
const hasAnswer = ({ status, interruptedAt }: RunEnd) =>
  status === 'done' || (['blocked', 'failed'].includes(status) && !interruptedAt)

/** Where only the steps are shown, there is nothing to choose. */
export const panelView = (plan: RunEnd, chosen: PlanView | null, stepsOnly = false): PlanView => {
  if (stepsOnly) return 'full'
  return chosen ?? (hasAnswer(plan) ? 'folded' : 'full')
}

export const toggledView = (view: PlanView, plan: RunEnd): PlanView => {
  if (view !== 'folded') return 'folded'
  return hasAnswer(plan) ? 'short' : 'full'
}

/** Until the user chooses, the logs of what happens now and of what has failed are open. */
export const isStepExpanded = (
  { id, status }: Pick<PlanStep, 'id' | 'status'>,
  choices: Readonly<Record<string, boolean>>,
) => choices[id] ?? (status === 'active' || status === 'blocked')

type Steps = Pick<Plan, 'runId'> & { steps: Pick<PlanStep, 'id' | 'status'>[] }

/** The ids of the steps that were still open when the same run was last shown, and are done now. */
export const justDoneSteps = (before: Steps | null, plan: Steps): ReadonlySet<string> => {
  const known = before && before.runId === plan.runId ? before.steps : []
  const wasOpen = new Set(known.filter(({ status }) => status !== 'done').map(({ id }) => id))
  const done = plan.steps.filter(({ id, status }) => status === 'done' && wasOpen.has(id))
  return new Set(done.map(({ id }) => id))
}
