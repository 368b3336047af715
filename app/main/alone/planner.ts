import type { ModelUsage } from '../../shared/records/modelUsage'
import type { ListedConnection } from '../connections/connection/connection'
import { chatConnections } from '../connections/forModels/chatConnections'
import { answerGoal } from '../planner/answerGoal'
import type { LiveMode } from '../planner/modeRouter'
import { createPlanNotes, type PlanNotes, type PlannerWork } from '../planner/planNotes'
import { chooseSkills } from '../planner/planSkills'
import { findRoutes, stepsOfOutline } from '../planner/planSteps'
import { planFoundGoal, readHandback } from '../planner/reframe'
import { replanStuckRun } from '../planner/replanStuckRun'
import { type PlannerRequest, requestPlan } from '../planner/requestPlan'
import type { PlanOutlineStep } from '../planner/schemas'
import { buildProjectRegistry } from '../projects/projectRegistry'
import type { ProjectsCache } from '../projects/projectsCache'
import { requestStructuredJson, runStop } from './modelAccess'
import { type RunContext, runOf } from './runOf'

export { routeFresh, routeLive, routerEffort, routerModel } from '../planner/modeRouter'
export { osLabel } from '../planner/plannerPrompt'
export { contextTerms } from '../planner/planSkills'

type Goal = Parameters<typeof answerGoal>[1] & { conversationId: string }

/** Finds out what a goal needs. A plan is saved in the chat, where it waits. */
export const proposePlan = async (context: RunContext, { conversationId, ...goal }: Goal) =>
  answerGoal(await runOf(context, conversationId), goal)

/** Gives a stuck run new steps for what remains. Answers whether it can go on. */
export const replanRemaining = async (
  context: RunContext,
  conversationId: string,
  trigger: Parameters<typeof replanStuckRun>[1],
) => replanStuckRun(await runOf(context, conversationId), trigger)

/** Reads why a run was handed back. No chat is needed for that. */
export const reframeHandback = async (
  context: RunContext,
  message: string,
  usageSink?: ModelUsage,
  runId?: string | null,
) => readHandback(await runOf(context, ''), message, usageSink, runId)

/** Plans the goal that the handback held, for its user to approve. */
export const planReframedGoal = async (
  context: RunContext,
  conversationId: string,
  goal: string,
  priorUsage?: ModelUsage | null,
) => planFoundGoal(await runOf(context, conversationId), goal, priorUsage)

/** Numbers the steps. Their connections are still as the planner named them: see `resolveStepVias`. */
export const planStepsFromOutline = (outline: PlanOutlineStep[], startNumber: number) =>
  stepsOfOutline(outline, startNumber).map((step, at) => {
    const { via } = outline[at] ?? {}
    return via ? { ...step, via } : step
  })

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
