import type { ScheduledTask } from '../../../shared/records/schedule'
import { rowKey } from '../scheduleMath/nextRun'
import type { VelmoSchedules } from '../velmoSchedules'
import type { PendingRuns } from './pendingRuns'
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
  const isStillMeant = (id: string) => {
    const row = find(id)
    const isDue = pending.get(id)?.state === 'due'
    return row && (!isDue || local.get(id).nextRun?.key === rowKey(row))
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
    const isEnding = (id: string) => !cache && pending.get(id)?.state === 'running'
    for (const id of pending.ids()) if (!isStillMeant(id) && !isEnding(id)) pending.drop(id)
  }
  return { list: () => rows, find, takeOver }
}
