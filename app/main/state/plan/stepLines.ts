import type { Plan, PlanStep, StepActivity } from '../../../shared/records/plan'

export type Line = Pick<StepActivity, 'kind' | 'label' | 'status'> &
  Partial<Pick<StepActivity, 'isDeed' | 'skill'>>

/** The step that the run is at, or the last one when all are done. */
export const currentStep = ({ steps, currentIndex }: Pick<Plan, 'steps' | 'currentIndex'>) =>
  steps[Math.min(currentIndex, steps.length - 1)] as PlanStep

/** Ends the lines of a plan that no longer waits, or has ended: one that still runs would show so for ever. */
export const settleLines = ({ steps }: Pick<Plan, 'steps'>) => {
  for (const line of steps.flatMap(({ activities }) => activities)) {
    const isOpen = line.status === 'running' || line.status === 'paused'
    // Nobody has heard what came of a tool that was cut off.
    if (isOpen) line.status = line.kind === 'tool' ? 'failed' : 'done'
  }
}

type Step = Pick<PlanStep, 'activities'>
type DetailedLine = Line & Pick<StepActivity, 'detail' | 'children'>

/** Notes under a step what happened. */
export const addActivity = ({ activities }: Step, line: Line) => {
  const added = { id: `act_${activities.length}`, ...line, isDeed: line.isDeed ?? false }
  activities.push(added)
  return added
}

/** Adds several lines, marks a tool that is tried again, and answers the step's last line. */
export const addStepActivities = (step: Step, added: DetailedLine[]) => {
  const { activities } = step
  for (const line of added) {
    const isSameTool = ({ kind, label }: StepActivity) => kind === 'tool' && label === line.label
    const retry = line.kind === 'tool' && activities.some(isSameTool)
    Object.assign(addActivity(step, line), { retry })
  }
  return activities.at(-1)
}
