import type { RunCategory } from '../runCategories'
import type { PendingFacts } from './pendingFacts'
import type { RunReport } from './runReport'
import type { RunStage } from './runStage'

/** A goal, the steps towards it, and how far its run has come. Each chat keeps its latest one. */
export type Plan = {
  goal: string
  /** The goal in the user's own words. */
  userGoal: string
  /** Changes that were asked for before the plan was approved. */
  amendments: string[]
  runId: string
  /** Null where an earlier version, which reported no runs, has made the plan. It stays unreported. */
  warehouse: RunReport | null
  steps: PlanStep[]
  /** Saved skills by their qualified names, and more of them that may fit. */
  skills: string[]
  listedSkills: { name: string; description: string }[]
  skillQuery: { terms: string[]; context: string[] } | null
  category: RunCategory | null
  summary: string | null
  /** The application that the first step opens. */
  launch: string | null
  firstStepIsLaunch: boolean
  currentIndex: number
  replans: number
  approved: boolean
  status: 'awaiting_approval' | 'running' | 'done' | 'blocked' | 'declined'
} & Partial<RunProgress>

/** The parts of a plan that are added as its run goes on. */
type RunProgress = {
  /** The goal was found on the screen, and is not in the user's own words. */
  reframed: true
  /** The goal was found on the screen, and the user has changed the plan since. */
  wasReframed: true
  cua: RunStage | null
  /** What the user said while the run went on. */
  runNotes: string[]
  /** Those notes that the model has not heard yet. */
  unheard: string[]
  /** Operations of connections that the user wants done on the screen. */
  offScreenOps: { connector: string; operation: string }[]
  tier: 'deep'
  escalation: { reason: 'stuck' | 'handback' | 'provider'; at: string; step: number }
  continuations: number
  /** What an earlier conversation with a model has left to those after it. */
  handoff: string
  interruptions: number
  /** What computer use has done. A batch that was cut short does not count. */
  actionsExecuted: number
  /** The run has changed something: on the computer, or by a connection or its user. */
  hasActed: boolean
  displayKey: string
  launched: { app: string; ok: boolean; matched: boolean }
  browser: string
  activeApp: string
  pendingFacts: PendingFacts
  skillDraft: SkillDraft
  interruptedAt: string
  leftWaiting: true
}

export type PlanStep = {
  /** "step_" and its number from 1. */
  id: string
  title: string
  intent: string
  successCriterion: string
  destructive: boolean
  /** The operation of a connection that does the step instead of the screen. */
  via?: StepRoute
  status: 'pending' | 'active' | 'done' | 'blocked'
  activities: StepActivity[]
}

export type StepRoute = {
  connector: string
  operation: string
  kind: 'api' | 'mcp'
  name: string
  summary: string
  effect: string
}

/** A line of what happened in a step. */
export type StepActivity = {
  /** "act_" and its place in the list. */
  id: string
  kind: 'reason' | 'tool' | 'control'
  label: string
  status: 'running' | 'done' | 'failed' | 'paused'
  /** The run must not do or ask for it again, though the screen may not show that it is done. */
  isDeed: boolean
  /** The saved skill that the model asked for, by its qualified name. */
  skill?: string
  detail?: string
  children?: { label: string }[]
  retry?: boolean
}

/** What the run may teach later ones, until the user saves or dismisses it. */
export type SkillDraft = {
  skill_name: string
  skill_description: string
  skill_workflow: string
  skill_pitfall: string
  dedupe: { skill_id: string; skill_name: string } | null
  target: { project_id: string | null; project_name: string } | null
  /** In milliseconds. */
  savedAt: number | null
  dismissedAt: number | null
  /** A skill has an id once it is saved. */
  skillId?: string
}
