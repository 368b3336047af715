import { newWarehouse } from '../main/account/reports/velmoRunReport'
import type { Plan, PlanStep } from '../shared/records/plan'
import type { RunReport } from '../shared/records/runReport'

export type NewPlan = Plan & { warehouse: RunReport }

/** A step that nobody has begun, apart from what a test says. */
export const exampleStep = (changes: Partial<PlanStep> = {}): PlanStep => ({
  id: 'step_1',
  title: 'Send it',
  intent: 'Send the invoice by e-mail',
  successCriterion: 'It is among the sent messages',
  destructive: true,
  status: 'pending',
  activities: [],
  ...changes,
})

/** A plan as the planner makes it, apart from what a test says. */
export const examplePlan = (changes: Partial<NewPlan> = {}): NewPlan => ({
  goal: 'Send the invoice',
  userGoal: 'send the invoice please',
  amendments: [],
  runId: 'run_1',
  warehouse: {
    ...newWarehouse(),
    id: '5d0a6b9e-8c1f-4a57-9d43-0f3c1f6a2b11',
    startedAt: '2026-01-02T03:04:05.000Z',
  },
  steps: [exampleStep()],
  skills: [],
  listedSkills: [],
  skillQuery: null,
  category: null,
  summary: null,
  launch: null,
  firstStepIsLaunch: false,
  currentIndex: 0,
  replans: 0,
  approved: false,
  status: 'awaiting_approval',
  ...changes,
})
