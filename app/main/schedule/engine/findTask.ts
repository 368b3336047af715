import { findTaskById } from '../../projects/savedTasks'
import type { VelmoProjects } from '../../projects/velmoProjects'

type Dependencies = { projects: Pick<VelmoProjects, 'load' | 'sync' | 'readTask'> }
export type FindTask = ReturnType<typeof createFindTask>

/** The task that a schedule runs, or why there is none. */
export const createFindTask =
  ({ projects }: Dependencies) =>
  async (taskId: string) => {
    const findKnown = async () => findTaskById(await projects.load(), taskId)
    const findAfterSync = async () => {
      const synced = await projects.sync()
      // What could not be synced may well be there.
      return synced.ok ? findKnown() : 'unreachable'
    }
    const found = (await findKnown()) ?? (await findAfterSync())
    if (found) return found

    const answer = await projects.readTask(taskId)
    if (!answer.ok) return answer.status === 404 ? 'missing' : 'unreachable'
    const review = answer.task.task_ai_review_status
    if (review === null) return 'in-review'
    if (review === 'rejected') return 'rejected'
    // The task may have been approved just after the sync. If not, its project is out of reach.
    return (await findAfterSync()) ?? 'missing'
  }
