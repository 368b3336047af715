import { z } from 'zod'
import { type AskService, text } from '../../account/askService'
import { createLostAnswers } from '../../account/lostAnswers'
import { failed } from '../../account/serviceCall'
import { plainLine, projectLabels, qualifiedName } from '../projectNames'
import type { ProjectsFile } from '../projectsCache'
import type { ProjectsSync } from './projectsSync'
import { review } from './review'

const CreatedSchema = z.object({
  task: z.object({ task_id: z.string(), task_name: text }),
  project: z.object({ project_id: z.string(), project_name: text }),
})
const TaskSchema = z.object({ task: z.looseObject({ task_ai_review_status: review }) })

type NewTask = { name: string; instructions: string; projectId?: string | null }
type Dependencies = Pick<ProjectsSync, 'sync' | 'syncAnew'> & {
  ask: AskService
  cache: Pick<ProjectsFile, 'load'>
}

/** The saved tasks at the service. Those that its review has approved are in the cache too. */
export const createTasks = ({ ask, cache, sync, syncAnew }: Dependencies) => {
  const lostAnswers = createLostAnswers()

  const send = ({ name, instructions, projectId }: NewTask) =>
    ask(CreatedSchema, 'POST', '/api/tasks', {
      task_name: name,
      task_instructions: instructions,
      ...(projectId && { project_id: projectId }),
    })
  /** Finds a task that the review has approved. The service may have put it into another project than was wished. */
  const find = async ({ name, instructions }: NewTask) => {
    const synced = await syncAnew()
    if (!synced.ok) return synced
    const projects = (await cache.load())?.projects ?? []
    for (const project of projects.filter(({ p2u_role }) => p2u_role !== 'VIEW')) {
      const task = project.tasks.find(
        ({ task_name, task_instructions }) =>
          task_name === name && task_instructions === instructions,
      )
      if (task) return { ok: true as const, task, project }
    }
    return null
  }

  const createTask = async (wanted: NewTask) => {
    const answer = await lostAnswers.makeOnce(JSON.stringify(wanted), {
      find: () => find(wanted),
      make: () => send(wanted),
      underReview: UNDER_REVIEW,
    })
    if (!answer.ok) return answer
    const { task, project } = answer
    // The service may have made the project for it.
    await sync()
    const labels = projectLabels(await cache.load())
    const label = labels.get(project.project_id) ?? plainLine(project.project_name)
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

const UNDER_REVIEW = failed('VelmoLink is still checking this task. Try again in a minute.')
