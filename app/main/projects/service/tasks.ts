import { z } from 'zod'
import { type AskService, text } from '../../account/askService'
import { projectLabels, qualifiedName, withoutLineBreaks } from '../projectNames'
import type { ProjectsFile } from '../projectsCache'
import type { ProjectsSync } from './projectsSync'
import { review } from './review'

const CreatedSchema = z.object({
  task: z.object({ task_id: z.string(), task_name: text }),
  project: z.object({ project_id: z.string(), project_name: text }),
})
const TaskSchema = z.object({ task: z.looseObject({ task_ai_review_status: review }) })

type NewTask = { name: string; instructions: string; projectId?: string | null }
type Dependencies = {
  ask: AskService
  cache: Pick<ProjectsFile, 'load'>
  sync: ProjectsSync['sync']
}

/** The saved tasks at the service. Those that its review has approved are in the cache too. */
export const createTasks = ({ ask, cache, sync }: Dependencies) => {
  const createTask = async ({ name, instructions, projectId }: NewTask) => {
    const answer = await ask(CreatedSchema, 'POST', '/api/tasks', {
      task_name: name,
      task_instructions: instructions,
      ...(projectId && { project_id: projectId }),
    })
    if (!answer.ok) return answer
    const { task, project } = answer
    // The service may have made the project for it.
    await sync()
    const labels = projectLabels(await cache.load())
    const label = labels.get(project.project_id) ?? withoutLineBreaks(project.project_name)
    return {
      ok: true as const,
      taskId: task.task_id,
      projectId: project.project_id,
      qualifiedName: qualifiedName(label, task.task_name),
    }
  }

  const readTask = (taskId: string) =>
    ask(TaskSchema, 'GET', `/api/tasks/${encodeURIComponent(taskId)}`)

  return { createTask, readTask }
}
