import { taskIndexLines } from './projectIndex'
import { projectInfo } from './projectNames'
import { buildProjectRegistry } from './projectRegistry'
import type { ProjectScope } from './projectScopes'
import type { ProjectsCache } from './projectsCache'
import { findTaskById, findTaskInText } from './savedTasks'

/** The account's projects, as the planner sees them for one chat. */
export const chatProjects = (cache: ProjectsCache | null, scope: ProjectScope) => ({
  projectId: projectInfo(cache, scope.projectId)?.id ?? null,
  taskIndexLines: taskIndexLines(cache, scope),
  findTaskInText: (text: string) => findTaskInText(cache, text, scope),
  findTaskById: (taskId: string) => findTaskById(cache, taskId),
  skillCount: buildProjectRegistry(cache, scope).skillCount,
})
