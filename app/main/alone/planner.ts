import type { ListedConnection } from '../connections/connection/connection'
import { chatConnections } from '../connections/forModels/chatConnections'
import type { LiveMode } from '../planner/modeRouter'
import { createPlanNotes, type PlanNotes, type PlannerWork } from '../planner/planNotes'
import { chooseSkills } from '../planner/planSkills'
import { findRoutes } from '../planner/planSteps'
import { type PlannerRequest, requestPlan } from '../planner/requestPlan'
import type { PlanOutlineStep } from '../planner/schemas'
import { buildProjectRegistry } from '../projects/projectRegistry'
import type { ProjectsCache } from '../projects/projectsCache'
import { requestStructuredJson, runStop } from './modelAccess'

export { routeFresh, routeLive, routerEffort, routerModel } from '../planner/modeRouter'
export { osLabel } from '../planner/plannerPrompt'
export { contextTerms } from '../planner/planSkills'
export { planStepsFromOutline } from '../planner/planSteps'
export { proposePlan } from '../planner/proposePlan'
export { planReframedGoal, reframeHandback } from '../planner/reframe'
export { replanRemaining } from '../planner/replanRemaining'

export const generatePlan = (request: Omit<PlannerRequest, 'requestStructuredJson'>) =>
  requestPlan({ requestStructuredJson, ...request })

/** Changes the steps in place. */
export const resolveStepVias = (steps: PlanOutlineStep[], connections: ListedConnection[]) => {
  const routed = findRoutes(steps, chatConnections(connections))
  for (const [at, step] of steps.entries()) {
    const { via } = routed[at] ?? {}
    if (via) step.via = via
    else delete step.via
  }
}

type SkillRequest = Omit<Parameters<typeof chooseSkills>[0], 'skillCount'>
export const selectPlanSkills = ({
  projectsCache,
  ...request
}: SkillRequest & { projectsCache: ProjectsCache | null }) => {
  const { skillCount } = buildProjectRegistry(projectsCache, request.projectScope)
  return chooseSkills({ ...request, skillCount })
}

type Hearers = Pick<Parameters<typeof createPlanNotes>[0], 'emitPlanning' | 'debug'>
let notes: PlanNotes | null = null

export const addPlanNote = (text: string) => notes?.addPlanNote(text) ?? false
export const withPlanNotes = <Answer>(
  { emitPlanning, debug }: Hearers,
  attempt: PlannerWork<Answer>['attempt'],
  fold: PlannerWork<Answer>['fold'],
  routeNote: (text: string) => Promise<LiveMode>,
) => {
  notes = createPlanNotes({ runStop, emitPlanning, debug })
  return notes.withPlanNotes({ attempt, fold, routeNote })
}
