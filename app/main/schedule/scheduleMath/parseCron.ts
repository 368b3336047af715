import { EVERY_MINUTES, type SchedulePreset } from '../../../shared/records/schedulePreset'

const INTERVAL = /^(?:\*\/(\d\d?)|0) (?:\*|(\d\d?)-(\d\d?))(?:\/(\d\d?))? \* \* \*$/
const FIXED_TIME = /^(\d\d?) (\d\d?) (\S+) (\S+) (\S+)$/

/** The preset that a schedule was made from, or null when it cannot have come from one. */
export const parseCron = (
  cron?: string | null,
  storedEnd?: string | null,
): SchedulePreset | null => {
  const fields = (cron ?? '').trim().replace(/\s+/g, ' ')
  const isDate = /^\d{4}-\d\d-\d\d$/.test(storedEnd ?? '') && Date.parse(storedEnd ?? '') > 0
  const endsAt = (isDate && storedEnd) || null
  const interval = INTERVAL.exec(fields)
  if (interval) return parseEvery(interval.slice(1), endsAt)

  const [, minute = '', hour = '', day = '', month = '', weekday = ''] =
    FIXED_TIME.exec(fields) ?? []
  if (!minute || Number(hour) > 23 || Number(minute) > 59) return null
  const time = `${hour.padStart(2, '0')}:${minute.padStart(2, '0')}`
  if (day === '*' && month === '*') return parseDays(weekday, time, endsAt)
  if (weekday !== '*') return null
  if (month === '*') return parseMonthly(day, time, endsAt)
  const [, endMonth, endDay] = (endsAt ?? '').split('-').map(Number)
  const isOnce = Number(month) === endMonth && Number(day) === endDay
  return endsAt && isOnce ? { repeat: 'once', time, date: endsAt, endsAt } : null
}

const parseEvery = (
  [minutes, from, to, hours]: (string | undefined)[],
  endsAt: string | null,
): SchedulePreset | null => {
  if (minutes && hours) return null
  const everyMinutes = Number(minutes ?? Number(hours ?? 1) * 60)
  const fromHour = Number(from ?? 0)
  const toHour = Number(to ?? 23) + 1
  const isOffered = EVERY_MINUTES.includes(everyMinutes) && toHour <= 24 && fromHour < toHour
  return isOffered ? { repeat: 'every', everyMinutes, fromHour, toHour, endsAt } : null
}

const parseDays = (weekday: string, time: string, endsAt: string | null): SchedulePreset | null => {
  if (weekday === '*') return { repeat: 'daily', time, endsAt }
  if (weekday === '1-5') return { repeat: 'weekdays', time, endsAt }
  if (!/^[0-6](,[0-6])*$/.test(weekday)) return null
  const weekdays = [...new Set(weekday.split(',').map(Number))].sort()
  return { repeat: 'weekly', time, weekdays, endsAt }
}

const parseMonthly = (day: string, time: string, endsAt: string | null): SchedulePreset | null => {
  const dayOfMonth = day === 'L' ? 'last' : Number(day)
  const isOffered =
    dayOfMonth === 'last' || (/^\d\d?$/.test(day) && dayOfMonth >= 1 && dayOfMonth <= 28)
  return isOffered ? { repeat: 'monthly', time, dayOfMonth, endsAt } : null
}
