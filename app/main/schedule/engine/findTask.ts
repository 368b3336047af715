import type { ServiceFailure } from '../../../shared/records/serviceFailure'
import { findCachedProject } from '../../projects/projectNames'
import { findTaskById } from '../../projects/savedTasks'
import type { VelmoProjects } from '../../projects/velmoProjects'
import type { AccountRows } from './accountRows'

/** How it went to bring something up to date. */
export type Synced = { ok: boolean } & Pick<ServiceFailure, 'offline' | 'locked'>
export type TaskSource = Pick<VelmoProjects, 'load' | 'readTask'> & {
  sync: () => Promise<Synced>
}
type Dependencies = {
  projects: TaskSource
  /** Brings the account's rows and tasks up to date, as far as that goes quickly. */
  syncRows: () => Promise<Synced>
  rows: Pick<AccountRows, 'takeOver'>
}
export type FindTask = ReturnType<typeof createFindTask>

const whyUnknown = ({ locked }: Pick<Synced, 'locked'>) => (locked ? 'locked' : 'unreachable')

/** The task that a schedule runs, as it is by now, or why there is none. */
export const createFindTask = ({ projects, syncRows, rows }: Dependencies) => {
  const find = async (taskId: string) => {
    const findKnown = async () => {
      const cache = await projects.load()
      const task = findTaskById(cache, taskId)
      const project = task && findCachedProject(cache, task.project_id)
      // Whoever has blocked a project wants none of its tasks to run by itself.
      return project?.is_blocked ? null : task
    }
    const findAfterSync = async () => {
      const synced = await projects.sync()
      // Without a sync nobody can tell: the task may well be there.
      return synced.ok ? findKnown() : whyUnknown(synced)
    }
    const found = (await findKnown()) ?? (await findAfterSync())
    if (found) return found

    const answer = await projects.readTask(taskId)
    if (!answer.ok) return answer.status === 404 ? 'missing' : whyUnknown(answer)
    const review = answer.task.task_ai_review_status
    if (!review) return 'in-review'
    if (review === 'rejected') return 'rejected'
    // The task may have been approved just after the sync. If not, its project is out of reach.
    return (await findAfterSync()) ?? 'missing'
  }

  return async (taskId: string) => {
    const found = await find(taskId)
    if (typeof found !== 'object') return found
    // The program may have run for weeks. Elsewhere the user may have removed the row or moved it, or changed the task.
    const synced = await syncRows()
    await rows.takeOver()
    // A service that gives no news keeps no task from running. Without a way to it, the run could only fail.
    return synced.offline ? whyUnknown(synced) : find(taskId)
  }
}
