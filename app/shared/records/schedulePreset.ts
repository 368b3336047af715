/** When a task is to run, as the schedule editor describes it. */
export type SchedulePreset = {
  repeat: Repeat
  /** The time of day, as "8:30" or "08:30". All but "every" have one. */
  time?: string
  /** The days of "weekly": 0 is Sunday. */
  weekdays?: number[]
  /** The day of "monthly": 1 to 28, or "last". */
  dayOfMonth?: number | 'last'
  /** The day of "once", as "2026-12-31". */
  date?: string
  /** The interval of "every", one of `EVERY_MINUTES`. It counts from one hour of the day until another. */
  everyMinutes?: number
  fromHour?: number
  toHour?: number
  /** The last day on which it may run, or null for never. */
  endsAt?: string | null
}
type Repeat = (typeof REPEATS)[number]
export const REPEATS = ['once', 'daily', 'weekdays', 'weekly', 'monthly', 'every'] as const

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
