import type { Plan } from './records/plan'

/** Whether a run may have changed something. A call that nobody has answered may have gone through. */
export const mayHaveActed = ({ hasActed, steps }: Pick<Plan, 'hasActed' | 'steps'>) =>
  hasActed === true || steps.some(({ activities }) => activities.some(({ isDeed }) => isDeed))
