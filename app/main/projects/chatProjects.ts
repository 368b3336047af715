import { taskIndexLines } from './projectIndex'
import { projectInfo } from './projectNames'
import { buildProjectRegistry } from './projectRegistry'
import type { ProjectScope } from './projectScopes'
import type { ProjectsCache } from './projectsCache'
import { findTaskById, findTaskInText } from './savedTasks'

/** The account's projects, as one chat sees them. */
export type ChatProjects = {
  /** The chat's own, if the account still has it. */
  projectId: string | null
  /** The saved tasks that a goal may name, a line for each. */
  taskIndexLines: string
  findTaskInText: (text: string) => { task_id: string; name: string; instructions: string } | null
  /** Finds a saved task in any project. */
  findTaskById: (taskId: string) => { task_id: string } | null
  skillCount: number
}

export const chatProjects = (cache: ProjectsCache | null, scope: ProjectScope): ChatProjects => ({
  projectId: projectInfo(cache, scope.projectId)?.id ?? null,
  taskIndexLines: taskIndexLines(cache, scope),
  findTaskInText: (text) => findTaskInText(cache, text, scope),
  findTaskById: (taskId) => findTaskById(cache, taskId),
  skillCount: buildProjectRegistry(cache, scope).skillCount,
})

/**
 * The saved task that a goal names. A task that was started by its button is the only one that counts: its text may
 * mention another.
 */
export const findNamedTask = (
  projects: Pick<ChatProjects, 'findTaskInText'> | undefined,
  goal: string,
  startedId: string | null | undefined,
) => {
  const named = projects?.findTaskInText(goal) ?? null
  return startedId && named?.task_id !== startedId ? null : named
}
