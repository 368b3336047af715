import {
  EMPTY_PROJECT,
  type Project,
  type ProjectsCache,
  type Task,
} from '../main/projects/projectsCache'
import type { ProjectCard } from '../shared/records/projects'

/** A project of the user's own, for all systems, apart from what a test says. Its id is its name. */
export const exampleProject = (project_name: string, changes: Partial<Project> = {}): Project => ({
  project_id: project_name,
  project_name,
  access: 'own',
  p2u_role: 'ADMIN',
  ...EMPTY_PROJECT,
  ...changes,
})

export const exampleTask = (task_name: string, task_id = task_name): Task => ({
  task_id,
  task_name,
  task_instructions: `How to do ${task_name}`,
})

export const exampleCache = (
  projects: Project[],
  changes: Partial<ProjectsCache> = {},
): ProjectsCache => ({
  version: 5,
  syncedAt: '2026-01-02T03:04:05.000Z',
  currentProjectId: null,
  currentPending: false,
  projects,
  ...changes,
})

/** A project as the pages show it, with nothing in it, apart from what a test says. */
export const exampleProjectCard = (changes: Partial<ProjectCard> = {}): ProjectCard => ({
  id: 'project-1',
  label: 'Office',
  access: 'own',
  role: 'ADMIN',
  canEdit: true,
  isDefault: false,
  platform: null,
  taskCount: 0,
  skillCount: 0,
  connectionCount: 0,
  pendingCount: 0,
  rejectedCount: 0,
  sharedBy: null,
  isBlocked: false,
  tasks: [],
  ...changes,
})
