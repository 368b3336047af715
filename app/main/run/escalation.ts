import type { Plan } from '../../shared/records/plan'

type EscalationReason = NonNullable<Plan['escalation']>['reason']

/** Why a run was handed to the deeper model, as the end of a sentence about the model before. */
export const ESCALATION_WHAT: Record<EscalationReason, string> = {
  stuck: 'got stuck',
  handback: 'stopped before finishing',
  provider: 'lost its connection to its model',
}
