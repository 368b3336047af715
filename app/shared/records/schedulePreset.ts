/** When a task is to run, as the schedule editor describes it. */
export type SchedulePreset = {
  repeat: Repeat
  /** On the clock, as "8:30" or "08:30". For all but "every". */
  time?: string
  /** For "weekly": 0 is Sunday. */
  weekdays?: number[]
  /** For "monthly": 1 to 28, or "last". */
  dayOfMonth?: number | 'last'
  /** For "once", as "2026-12-31". */
  date?: string
  /** For "every": one of `EVERY_MINUTES`, from an hour of the day until another. */
  everyMinutes?: number
  fromHour?: number
  toHour?: number
  /** The last day on which it may run, or null for never. */
  endsAt?: string | null
}
type Repeat = 'once' | 'daily' | 'weekdays' | 'weekly' | 'monthly' | 'every'

/** Each divides the hour or the day, so that it comes at the same times every day. */
export const EVERY_MINUTES = [5, 10, 15, 30, 60, 120, 180, 240, 360, 720]

export const WEEKDAY_NAMES = [
  'Sunday',
  'Monday',
  'Tuesday',
  'Wednesday',
  'Thursday',
  'Friday',
  'Saturday',
]
