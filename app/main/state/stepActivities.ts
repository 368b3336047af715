import type { PlanStep, StepActivity } from '../../shared/records/plan'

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
