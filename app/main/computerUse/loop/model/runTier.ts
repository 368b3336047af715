import type { Plan } from '../../../../shared/records/plan'
import type { SettingsState } from '../../../../shared/records/settings'
import { addActivity, currentStep } from '../../../state/plan/stepLines'

type Settings = Pick<SettingsState, 'provider' | 'model'>
type Reason = NonNullable<Plan['escalation']>['reason']

const ESCALATION_LABELS: Record<Reason, string> = {
  stuck: 'the run was stuck',
  handback: 'the run stopped before finishing',
  provider: 'the model service stopped answering',
}
const PROVIDERS = ['openai', 'anthropic', 'velmolink', 'meta']

/** Whether a provider has a model that sees where things are on the screen. */
export const canUseComputer = ({ provider }: Pick<Settings, 'provider'>) =>
  PROVIDERS.includes(provider)

/** Which of the hosted service's models drives. The plan keeps it, since the settings may change during a pause. */
export const runTier = ({ model }: Settings, { tier }: Pick<Plan, 'tier'>) =>
  tier ?? (model === 'deep' ? 'deep' : 'regular')

export const usesAnthropicDriver = (settings: Settings, plan: Pick<Plan, 'tier'>) =>
  settings.provider === 'anthropic' ||
  (settings.provider === 'velmolink' && runTier(settings, plan) === 'deep')

/** A run of the hosted service may change to the deeper model once. */
export const canEscalate = (settings: Settings, plan: Pick<Plan, 'tier' | 'escalation'>) =>
  settings.provider === 'velmolink' && runTier(settings, plan) === 'regular' && !plan.escalation

/** Has the deeper model go on with a run, and says why under the current step. The caller saves the plan. */
export const escalatePlan = (plan: Plan, reason: Reason) => {
  plan.tier = 'deep'
  plan.escalation = { reason, at: new Date().toISOString(), step: plan.currentIndex }
  const label = `Switched to the deeper model: ${ESCALATION_LABELS[reason]}`
  addActivity(currentStep(plan), { kind: 'control', label, status: 'done' })
}
