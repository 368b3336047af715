import type { Plan, PlanStep, StepActivity } from '../../shared/records/plan'

/** Adds lines to what happened in a step, without saving it, and answers its last line. */
export const addStepActivities = (
  { activities }: Pick<PlanStep, 'activities'>,
  added: Omit<StepActivity, 'id' | 'retry'>[],
) => {
  for (const line of added) {
    const isSameTool = ({ kind, label }: StepActivity) => kind === 'tool' && label === line.label
    const retry = line.kind === 'tool' && activities.some(isSameTool)
    activities.push({ ...line, id: `act_${activities.length}`, retry })
  }
  return activities.at(-1)
}

/** For a run that no longer waits: a line that is still open would go on pulsing. */
export const endOpenActivities = ({ steps }: Pick<Plan, 'steps'>) => {
  for (const line of steps.flatMap(({ activities }) => activities)) {
    if (line.status === 'running' || line.status === 'paused') line.status = 'done'
  }
}
