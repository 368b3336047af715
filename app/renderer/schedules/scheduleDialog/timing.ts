import type { SchedulePreset } from '../../../shared/records/schedulePreset'

const HOUR_MS = 3_600_000

/** What the fields for the times hold, also those that the chosen repeat does not show. */
export type Timing = Required<SchedulePreset>

/** The times of a preset. What it does not say begins an hour from now, so that a single run lies ahead too. */
export const timingOf = (preset: SchedulePreset | null, now: Date): Timing => {
  const soon = new Date(now.getTime() + HOUR_MS)
  return {
    repeat: 'daily',
    time: `${twoDigits(soon.getHours())}:00`,
    everyMinutes: 60,
    fromHour: 0,
    toHour: 24,
    date: localDateString(soon),
    weekdays: [soon.getDay()],
    dayOfMonth: Math.min(soon.getDate(), 28),
    ...preset,
    // A single run ends on its own date.
    endsAt: (preset?.repeat !== 'once' && preset?.endsAt) || null,
  }
}

/** What the chosen repeat needs of it. */
export const collectSchedulePreset = (timing: Timing): SchedulePreset => {
  const { repeat, time, endsAt } = timing
  const end = endsAt ? { endsAt } : {}
  switch (repeat) {
    case 'every': {
      const { everyMinutes, fromHour, toHour } = timing
      return { repeat, everyMinutes, fromHour, toHour, ...end }
    }
    case 'once':
      return { repeat, time, date: timing.date }
    case 'weekly':
      return { repeat, time, weekdays: timing.weekdays, ...end }
    case 'monthly':
      return { repeat, time, dayOfMonth: timing.dayOfMonth, ...end }
    default:
      return { repeat, time, ...end }
  }
}

/** The date here, as date fields have it. `toISOString` would give the date in Greenwich. */
export const localDateString = (date: Date) =>
  [date.getFullYear(), twoDigits(date.getMonth() + 1), twoDigits(date.getDate())].join('-')

const twoDigits = (number: number) => String(number).padStart(2, '0')
