import type { ServiceFailure } from './serviceFailure'

/** The account's projects, as the pages show them. Names are in the order of the user's language. */
export type ProjectsView = {
  synced: boolean
  syncedAt: string | null
  currentProjectId: string | null
  current: ProjectCard | null
  /** All projects that are no defaults: the user's own first, then shared, then public ones. */
  library: ProjectCard[]
  /** Every chat on this system has these at hand. */
  defaults: ProjectCard[]
  blocked: ProjectCard[]
}

export type ProjectCard = {
  id: string
  /** Its name, made unique where two projects share one. */
  label: string
  access: string
  role: string
  canEdit: boolean
  isDefault: boolean
  platform: string | null
  taskCount: number
  skillCount: number
  connectionCount: number
  /** Items that the service still reviews. It has turned down those of `rejectedCount`. */
  pendingCount: number
  rejectedCount: number
  sharedBy: string | null
  isBlocked: boolean
  tasks: TaskRow[]
}
export type TaskRow = {
  id: string
  name: string
  /** The project's label and the task's name. A run asks for the task by it. */
  qualifiedName: string
  instructions: string
  projectId: string
}

export type ProjectsState =
  { synced: false } | { synced: true; syncedAt: string; projectCount: number }

/** Where something that needs a project will be kept. Without an id the service makes that project. */
export type WriteTarget = { project_id: string | null; project_name: string }

export type ProjectSkill = {
  id: string
  name: string
  description: string
  /** Null while the service still reviews it. */
  review: 'approved' | 'rejected' | null
}
export type SkillsAnswer = { ok: true; skills: ProjectSkill[] } | ServiceFailure
