import type { ScheduleRow } from '../../shared/records/schedule'
import { momentText } from '../look/dates'

const MINUTE_MS = 60_000

/** How long something is ahead, up to the minute. */
export const formatCountdown = (ms: number) => {
  if (ms <= 0) return 'due now'
  const minutes = Math.ceil(ms / MINUTE_MS)
  const [days, hours] = [Math.floor(minutes / 1440), Math.floor(minutes / 60) % 24]
  if (days > 0) return `in ${days}d ${hours}h`
  return hours > 0 ? `in ${hours}h ${minutes % 60}m` : `in ${minutes}m`
}

export const formatScheduleMoment = (iso: string) => momentText(Date.parse(iso))

/** The time zone that a schedule's times are meant in, where the clocks here show others, as on a journey. */
export const zoneElsewhere = ({ timezone, nextRunAt }: ScheduleRow) => {
  if (!timezone) return null
  const moment = nextRunAt ? new Date(nextRunAt) : new Date()
  const isSameHere = clockTime(moment, timezone) === clockTime(moment)
  return isSameHere ? null : timezone.replaceAll('_', ' ')
}
/** What the clocks of a zone show, or nothing where this computer does not know the zone. */
const clockTime = (moment: Date, timeZone?: string) => {
  try {
    return moment.toLocaleString('en', { timeZone })
  } catch {
    return ''
  }
}
