import type { Plan, PlanStep, StepActivity } from '../../../shared/records/plan'

export type Line = Pick<StepActivity, 'kind' | 'label' | 'status'>

/** The step that the run is at, or the last one when all are done. */
export const currentStep = ({ steps, currentIndex }: Pick<Plan, 'steps' | 'currentIndex'>) =>
  steps[Math.min(currentIndex, steps.length - 1)] as PlanStep

/** For a plan that no longer waits, or has ended: a line that still runs would show so for ever. */
export const settleLines = ({ steps }: Pick<Plan, 'steps'>) => {
  for (const line of steps.flatMap(({ activities }) => activities ?? [])) {
    if (line.status === 'running' || line.status === 'paused') line.status = 'done'
  }
}

/** Tells under a step what happened. */
export const addActivity = (step: PlanStep, line: Line) => {
  // A plan of an earlier version may have none yet.
  step.activities ??= []
  const added = { id: `act_${step.activities.length}`, ...line }
  step.activities.push(added)
  return added
}
