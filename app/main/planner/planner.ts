import type { ListedConnection } from '../connections/connection/connection'
import { chatConnections } from '../connections/forModels/chatConnections'
import { requestStructuredJson, runStop } from '../modelAccess/modelAccess'
import { buildProjectRegistry } from '../projects/projectRegistry'
import type { ProjectsCache } from '../projects/projectsCache'
import { generatePlan as askPlanner, type PlannerRequest } from './generatePlan'
import type { LiveMode } from './modeRouter'
import { createPlanNotes, type PlanNotes, type PlannerWork } from './planNotes'
import { selectPlanSkills as selectSkills } from './planSkills'
import { resolveStepVias as findRoutes } from './planSteps'
import type { PlanOutlineStep } from './schemas'

// For tools that plan without the program around them: they find it all here, wherever it is kept. Their requests to the
// models share the Stop of `modelAccess`.

export { routeFresh, routeLive, routerEffort, routerModel } from './modeRouter'
export { osLabel } from './plannerPrompt'
export { contextTerms } from './planSkills'
export { planStepsFromOutline } from './planSteps'
export { proposePlan } from './proposePlan'
export { planReframedGoal, reframeHandback } from './reframe'
export { replanRemaining } from './replanRemaining'

export const generatePlan = (request: Omit<PlannerRequest, 'requestStructuredJson'>) =>
  askPlanner({ requestStructuredJson, ...request })

/** Changes the steps in place. */
export const resolveStepVias = (steps: PlanOutlineStep[], connections: ListedConnection[]) => {
  const routed = findRoutes(steps, chatConnections(connections))
  for (const [at, step] of steps.entries()) {
    const { via } = routed[at] ?? {}
    if (via) step.via = via
    else delete step.via
  }
}

type SkillRequest = Omit<Parameters<typeof selectSkills>[0], 'skillCount'>
export const selectPlanSkills = ({
  projectsCache,
  ...request
}: SkillRequest & { projectsCache: ProjectsCache | null }) => {
  const { skillCount } = buildProjectRegistry(projectsCache, request.projectScope)
  return selectSkills({ ...request, skillCount })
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
