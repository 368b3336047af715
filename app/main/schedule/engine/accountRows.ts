import type { ScheduledTask } from '../../../shared/records/schedule'
import { rowKey } from '../scheduleMath/nextRun'
import type { VelmoSchedules } from '../velmoSchedules'
import type { PendingRun, PendingRuns } from './pendingRuns'
import type { ScheduleLocal } from './scheduleLocal'

type Dependencies = {
  schedules: Pick<VelmoSchedules, 'load'>
  local: ScheduleLocal
  pending: PendingRuns
}
export type AccountRows = ReturnType<typeof createAccountRows>

/** The account's schedules as the engine goes by them. */
export const createAccountRows = ({ schedules, local, pending }: Dependencies) => {
  let rows: ScheduledTask[] = []
  const find = (id: string) => rows.find(({ scheduled_task_id }) => scheduled_task_id === id)

  /** Whether a run that is due still has its row, and the row its times. */
  const isStillMeant = ({ id, state }: PendingRun) => {
    const row = find(id)
    return row && (state !== 'due' || local.get(id).nextRun?.key === rowKey(row))
  }

  /** Takes over what was synced or saved last. */
  const takeOver = async () => {
    const cache = await schedules.load()
    const former = rows
    rows = cache?.rows ?? []
    // Without a cache nobody is signed in. Whoever comes back finds everything as it was.
    const gone = cache ? former.filter(({ scheduled_task_id }) => !find(scheduled_task_id)) : []
    for (const { scheduled_task_id } of gone) local.forget(scheduled_task_id)
    // The run of somebody who has been signed out is yet to tell how it was cut off.
    const isEnding = ({ state }: PendingRun) => !cache && state === 'running'
    for (const run of pending.list()) {
      if (!isStillMeant(run) && !isEnding(run)) pending.drop(run.id)
    }
  }
  return { list: () => rows, find, takeOver }
}
