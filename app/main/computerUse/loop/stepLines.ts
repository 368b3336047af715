import type { Plan, PlanStep, StepActivity } from '../../../shared/records/plan'

export type Line = Pick<StepActivity, 'kind' | 'label' | 'status'>

/** The step that the run is at, or the last one when all are done. */
export const currentStep = ({ steps, currentIndex }: Pick<Plan, 'steps' | 'currentIndex'>) =>
  steps[Math.min(currentIndex, steps.length - 1)] as PlanStep

/** Tells under a step what happened. */
export const addActivity = (step: PlanStep, line: Line) => {
  // A plan of an earlier version may have none yet.
  step.activities ??= []
  step.activities.push({ id: `act_${step.activities.length}`, ...line })
}
