import { inOwnDirection } from '../../shared/inOwnDirection'

const MINUTE_MS = 60_000

/** How long something is ahead, up to the minute. */
export const formatCountdown = (ms: number) => {
  if (ms <= 0) return 'due now'
  const minutes = Math.ceil(ms / MINUTE_MS)
  const [days, hours] = [Math.floor(minutes / 1440), Math.floor(minutes / 60) % 24]
  if (days > 0) return `in ${days}d ${hours}h`
  return hours > 0 ? `in ${hours}h ${minutes % 60}m` : `in ${minutes}m`
}

/** Tells a time in the zone where the computer is now. A format that is kept would stay in the first one. */
export const formatScheduleMoment = (iso: string) =>
  inOwnDirection(
    new Date(iso).toLocaleString(undefined, {
      weekday: 'short',
      month: 'short',
      day: 'numeric',
      hour: 'numeric',
      minute: '2-digit',
    }),
  )
