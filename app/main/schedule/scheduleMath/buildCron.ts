import type { SchedulePreset } from '../../../shared/records/schedulePreset'
import {
  normalizeInterval,
  normalizeWeekdays,
  normalizeWindow,
  parseDate,
  parseTime,
  wholeNumber,
} from './presetChecks'

/** What a schedule stores. Fails with a sentence for the user, also for a preset that says nothing. */
export const buildCron = (given?: SchedulePreset | null) => {
  const preset = given ?? ({} as SchedulePreset)
  const endsAt = parseDate(preset.endsAt)
  if (preset.repeat === 'every') return { cron: everyCron(preset), endsAt }

  const { hour, minute } = parseTime(preset.time)
  const time = `${minute} ${hour}`
  switch (preset.repeat) {
    case 'daily':
      return { cron: `${time} * * *`, endsAt }
    case 'weekdays':
      return { cron: `${time} * * 1-5`, endsAt }
    case 'weekly':
      return { cron: `${time} * * ${normalizeWeekdays(preset).join(',')}`, endsAt }
    case 'monthly':
      return { cron: `${time} ${dayField(preset)} * *`, endsAt }
    case 'once': {
      const date = parseDate(preset.date)
      if (!date) throw new Error('A one-time schedule needs a date.')
      const [, month, day] = date.split('-').map(Number)
      return { cron: `${time} ${day} ${month} *`, endsAt: date }
    }
    default:
      throw new Error('Invalid repeat.')
  }
}

const everyCron = (preset: SchedulePreset) => {
  const interval = normalizeInterval(preset)
  const { fromHour, toHour, isAllDay } = normalizeWindow(preset)
  const hours = isAllDay ? '*' : `${fromHour}-${toHour - 1}`
  if (interval < 60) return `*/${interval} ${hours} * * *`
  return interval === 60 ? `0 ${hours} * * *` : `0 ${hours}/${interval / 60} * * *`
}

/** Every month has the days up to 28. */
const dayField = ({ dayOfMonth }: SchedulePreset) =>
  dayOfMonth === 'last' ? 'L' : wholeNumber(dayOfMonth, 1, 28, 'Invalid day of month.')
