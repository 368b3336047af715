import { ordinal } from '../../../shared/ordinal'
import { type SchedulePreset, WEEKDAY_NAMES } from '../../../shared/records/schedulePreset'
import { formatDate, formatTime } from './localeFormats'
import { normalizeInterval, normalizeWeekdays, normalizeWindow, parseTime } from './presetChecks'

/** A preset in a line for its user. The times and dates in it follow the locale, the words do not. */
export const summarize = (preset: SchedulePreset, locale: string) => {
  const { repeat, endsAt } = preset
  const end = endsAt && repeat !== 'once' ? `, until ${formatDate(endsAt, locale)}` : ''
  if (repeat === 'every') return summarizeEvery(preset, locale) + end
  const { hour, minute } = parseTime(preset.time)
  return `${daysOf(preset, locale)} at ${formatTime(hour, minute, locale)}${end}`
}

const summarizeEvery = (preset: SchedulePreset, locale: string) => {
  const interval = normalizeInterval(preset)
  const { fromHour, toHour, isAllDay } = normalizeWindow(preset)
  const hours = interval === 60 ? 'Every hour' : `Every ${interval / 60} hours`
  const line = interval < 60 ? `Every ${interval} minutes` : hours
  if (isAllDay) return line
  const end = toHour === 24 ? 'midnight' : formatTime(toHour, 0, locale)
  return `${line} between ${formatTime(fromHour, 0, locale)} and ${end}`
}

const daysOf = (preset: SchedulePreset, locale: string) => {
  const { repeat, dayOfMonth, date = '' } = preset
  if (repeat === 'daily') return 'Daily'
  if (repeat === 'weekdays') return 'Weekdays'
  if (repeat === 'weekly') return `Weekly on ${weekdayList(normalizeWeekdays(preset))}`
  if (repeat === 'once') return `Once on ${formatDate(date, locale)}`
  if (repeat !== 'monthly') throw new Error('Invalid repeat.')
  return `Monthly on the ${dayOfMonth === 'last' ? 'last day' : ordinal(Number(dayOfMonth))}`
}

/** Names the days, from Monday to Sunday. */
const weekdayList = (days: number[]) => {
  const names = days.toSorted((a, b) => (a || 7) - (b || 7)).map((day) => WEEKDAY_NAMES[day])
  const last = names.pop()
  return names.length > 0 ? `${names.join(', ')} and ${last}` : last
}
