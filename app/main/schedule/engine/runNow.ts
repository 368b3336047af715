import type { ScheduledTask } from '../../../shared/records/schedule'
import { SITE_NAME } from '../../../shared/releaseChannels'
import { failed } from '../../account/serviceCall'
import { SECRETS_LOCKED } from '../../platform/secretsLocked'
import { NOT_FOUND } from '../velmoSchedules'
import type { AccountRows } from './accountRows'
import type { BackgroundWork } from './backgroundWork'
import type { FindTask } from './findTask'
import type { Gates } from './gates'
import type { PauseForTask } from './pauseForTask'
import type { PendingRuns } from './pendingRuns'
import type { ScheduleLocal } from './scheduleLocal'

const REFUSALS = {
  'in-review': 'This task is still being reviewed - try again in a minute.',
  unreachable: "VelmoLink can't be reached right now.",
  locked: SECRETS_LOCKED,
  rejected: `The task was not approved - edit it on ${SITE_NAME}.`,
  missing: 'The saved task no longer exists.',
}

type Dependencies = Pick<Gates, 'hasWindow' | 'isAgentBusy'> & {
  rows: AccountRows
  local: ScheduleLocal
  pending: PendingRuns
  findTask: FindTask
  pauseForTask: PauseForTask
  background: BackgroundWork
  tellState: () => Promise<void>
}

/** Runs a schedule's task at once, for a user who asks for it and may be at the keyboard. */
export const createRunNow = ({
  hasWindow,
  isAgentBusy,
  rows,
  local,
  pending,
  findTask,
  pauseForTask,
  background,
  tellState,
}: Dependencies) => {
  const findRefusal = (id: string) => {
    if (!rows.find(id)) return NOT_FOUND
    if (!hasWindow()) return failed('No window to run in.')
    if (isAgentBusy()) return failed('A run is already in progress.')
    const isRunning = (pending.get(id)?.state ?? 'due') !== 'due'
    return isRunning ? failed('This task is already running.') : null
  }

  return async (scheduledTaskId: string) => {
    const refusal = findRefusal(scheduledTaskId)
    if (refusal) return refusal
    const { task_id } = rows.find(scheduledTaskId) as ScheduledTask
    const task = await findTask(task_id)
    // Looking it up takes time.
    const lateRefusal = findRefusal(scheduledTaskId)
    if (lateRefusal) return lateRefusal

    if (typeof task === 'object') {
      pending.fire(pending.add(scheduledTaskId, { isManual: true }), task)
    } else if (task === 'missing' || task === 'rejected') {
      pauseForTask({ scheduledTaskId, taskId: task_id }, task)
      await local.write()
    }
    background.start(tellState)
    return typeof task === 'object' ? ({ ok: true } as const) : failed(REFUSALS[task])
  }
}
