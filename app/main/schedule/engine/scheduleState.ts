import type { ScheduledTask, ScheduleRow, ScheduleState } from '../../../shared/records/schedule'
import { findTasksById } from '../../projects/savedTasks'
import type { VelmoProjects } from '../../projects/velmoProjects'
import { parseCron } from '../scheduleMath/parseCron'
import { summarize } from '../scheduleMath/summarize'
import type { AccountRows } from './accountRows'
import type { LocalRow } from './localRow'
import type { PendingRun, PendingRuns } from './pendingRuns'
import type { ScheduleLocal } from './scheduleLocal'

type Dependencies = {
  projects: Pick<VelmoProjects, 'load'>
  rows: AccountRows
  local: ScheduleLocal
  pending: PendingRuns
  isEnabled: () => Promise<boolean>
  locale: () => string
}

/** The schedules as the pages show them. */
export const createScheduleState = ({
  projects,
  rows,
  local,
  pending,
  isEnabled,
  locale,
}: Dependencies) => {
  const describe = (row: ScheduledTask, taskName?: string): ScheduleRow => {
    const id = row.scheduled_task_id
    const known = local.get(id)
    const run = pending.get(id)
    const preset = parseCron(row.scheduled_task_cron, row.scheduled_task_ends_at)
    const status = statusOf(known, run)
    const isWaiting = status === 'scheduled' || status === 'retrying'
    return {
      id,
      taskId: row.task_id,
      label: taskName ?? row.scheduled_task_label,
      preset,
      summary: preset ? summarize(preset, locale()) : 'Custom schedule',
      cron: row.scheduled_task_cron,
      timezone: row.scheduled_task_timezone,
      endsAt: row.scheduled_task_ends_at,
      active: known.isActive,
      status,
      pausedReason: known.pausedReason,
      deferredGate: (status === 'retrying' && run?.gate) || null,
      nextRunAt: (isWaiting && known.nextRun?.at) || null,
      consecutiveFailures: known.failures,
      lastResult: known.lastResult,
    }
  }
  return async (): Promise<ScheduleState> => {
    const [enabled, cache] = await Promise.all([isEnabled(), projects.load()])
    const listed = rows.list()
    const tasks = findTasksById(cache, new Set(listed.map(({ task_id }) => task_id)))
    return {
      enabled,
      rows: listed.map((row) => describe(row, tasks.get(row.task_id)?.qualifiedName)),
    }
  }
}

const statusOf = (known: LocalRow, run?: PendingRun): ScheduleRow['status'] => {
  // The user may have started a schedule that is paused.
  if (run && run.state !== 'due') return 'running'
  if (known.pausedReason) return 'paused'
  if (!known.isActive) return 'inactive'
  if (known.nextRun?.at === null) return 'ended'
  return run ? 'retrying' : 'scheduled'
}
