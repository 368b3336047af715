import type { Plan } from '../../../../shared/records/plan'
import { currentStep } from '../stepLines'

/** The steps after the current one stay as they are. */
export const blockPlan = (plan: Plan) => {
  plan.status = 'blocked'
  currentStep(plan).status = 'blocked'
}
