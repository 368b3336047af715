import { type KnownSkills, projectIndexText } from './projectIndex'
import { projectInfo } from './projectNames'
import { type ProjectScope, scopeProjects, skillProjects } from './projectScopes'
import type { ProjectsCache } from './projectsCache'
import { findTaskByName, savedTasks } from './savedTasks'

export type ProjectRegistry = ReturnType<typeof buildProjectRegistry>

/** What the model of one chat may know of the account's saved tasks and skills. */
export const buildProjectRegistry = (cache: ProjectsCache | null, scope: ProjectScope) => {
  const taskSources = scopeProjects(cache, scope)
  const tasks = new Map(savedTasks(cache, taskSources).map((task) => [task.qualifiedName, task]))
  const skillSources = skillProjects(cache, scope).filter(({ skill_count }) => skill_count > 0)
  const skillCount = skillSources.reduce((count, { skill_count }) => count + skill_count, 0)

  const current = projectInfo(cache, scope.projectId)
  const hasOthers = [...taskSources, ...skillSources].some(
    ({ project_id }) => project_id !== current?.id,
  )
  const preferredProject = hasOthers ? current?.name : undefined

  const taskNames = [...tasks.keys()]
  const indexText = (known?: KnownSkills) =>
    projectIndexText({ ...known, preferredProject, taskNames, skillCount })

  const readTask = (name: string) => {
    const task = findTaskByName(tasks, name)
    if (!task) {
      const names = taskNames.join(', ') || '(none)'
      return { ok: false as const, error: `no task named "${name}". Available tasks: ${names}` }
    }
    const { qualifiedName, instructions, task_id } = task
    return { ok: true as const, body: `Task "${qualifiedName}":\n\n${instructions}`, task_id }
  }

  return { indexText, readTask, taskCount: tasks.size, skillCount }
}
