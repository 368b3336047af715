import { EVERY_MINUTES, type SchedulePreset } from '../../../shared/records/schedulePreset'
import { dateOf } from './zonedTime'

// Each reads something of a preset, or fails with a sentence for the user.

export const parseTime = (time?: string | null) => {
  const [, hour, minute] = /^(\d{1,2}):(\d{2})$/.exec(String(time ?? '').trim()) ?? []
  return {
    hour: wholeNumber(hour, 0, 23, 'Invalid time.'),
    minute: wholeNumber(minute, 0, 59, 'Invalid time.'),
  }
}

/** Null for a preset without a date. */
export const parseDate = (date?: string | null) => {
  const text = String(date ?? '').trim()
  if (!text) return null
  const time = /^\d{4}-\d{2}-\d{2}$/.test(text) ? Date.parse(text) : Number.NaN
  // 30 February would be read as a day in March.
  if (Number.isNaN(time) || dateOf(time) !== text) throw new Error('Invalid date.')
  return text
}

export const normalizeInterval = ({ everyMinutes }: SchedulePreset) => {
  const interval = Number(everyMinutes)
  if (!EVERY_MINUTES.includes(interval)) throw new Error('Invalid interval.')
  return interval
}

export const normalizeWindow = ({ fromHour, toHour }: SchedulePreset) => {
  const from = wholeNumber(fromHour ?? 0, 0, 23, 'Invalid hours.')
  const to = wholeNumber(toHour ?? 24, 1, 24, 'Invalid hours.')
  if (to <= from) throw new Error('Until must be later than From.')
  return { fromHour: from, toHour: to, isAllDay: from === 0 && to === 24 }
}

export const normalizeWeekdays = ({ weekdays }: SchedulePreset) => {
  if (!Array.isArray(weekdays) || weekdays.length === 0) throw new Error('Pick at least one day.')
  const days = weekdays.map((day) => wholeNumber(day, 0, 6, 'Invalid weekday.'))
  return [...new Set(days)].sort()
}

export const wholeNumber = (value: unknown, from: number, to: number, error: string) => {
  const number = Number(value)
  if (!Number.isInteger(number) || number < from || number > to) throw new Error(error)
  return number
}
