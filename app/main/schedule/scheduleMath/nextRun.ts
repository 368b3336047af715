import type { ScheduledTask } from '../../../shared/records/schedule'
import { lastOccurrence, nextOccurrence } from './occurrences'

/** When a row runs next, as ISO text, or null for never. The key says from which times that was worked out. */
export type NextRun = { at: string | null; key: string }

export type Timing = Pick<
  ScheduledTask,
  'scheduled_task_cron' | 'scheduled_task_timezone' | 'scheduled_task_ends_at'
>

/** Rows with the same key run at the same times. */
export const rowKey = (row: Timing) =>
  [
    row.scheduled_task_cron,
    row.scheduled_task_timezone ?? '',
    row.scheduled_task_ends_at ?? '',
  ].join('|')

const recurrenceOf = (row: Timing) => ({
  cron: row.scheduled_task_cron,
  timezone: row.scheduled_task_timezone,
  endsAt: row.scheduled_task_ends_at,
})
const timeAfter = (row: Timing, after: number) => {
  try {
    return nextOccurrence({ ...recurrenceOf(row), after })
  } catch {
    // The row was made elsewhere, in a way that nobody here can read. It runs there or nowhere, and stops no other.
    return null
  }
}

/** The next run after a time, but not for the time for which the row ran last: the clock may have been set back. */
export const nextRunAfter = (row: Timing, after: number, ranFor: string | null = null): NextRun => {
  const first = timeAfter(row, after)
  const time = first !== null && first === Date.parse(ranFor ?? '') ? timeAfter(row, first) : first
  return { at: time === null ? null : new Date(time).toISOString(), key: rowKey(row) }
}

/** Infinite when there is no further run. */
export const timeOf = ({ at }: NextRun) => (at === null ? Number.POSITIVE_INFINITY : Date.parse(at))

/** Whether the time has come for the run that was stored as the next one. Any other may rest on a wrong clock. */
export const hasCome = (known: NextRun, row: Timing, time: number) =>
  known.key === rowKey(row) && timeOf(known) <= time

/** The last run whose time has come since the known one, or that one itself. */
export const newestRun = (row: Timing, known: NextRun, time: number): NextRun => {
  const newest = lastOccurrence({ ...recurrenceOf(row), after: timeOf(known), until: time })
  return newest === null ? known : { ...known, at: new Date(newest).toISOString() }
}
