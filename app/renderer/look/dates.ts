import { inOwnDirection } from '../../shared/inOwnDirection'

const MINUTE_MS = 60_000
const LATEST_MS = 8.64e15

/**
 * Writes nothing for what is no time: a single odd entry would take its whole list away. A format is kept, since making
 * one takes long, and would stay in the time zone that it was made in. So it is given what the clocks here show.
 */
const written = (options: Intl.DateTimeFormatOptions) => {
  const format = new Intl.DateTimeFormat(undefined, { ...options, timeZone: 'UTC' })
  return (at: number) => {
    const shownHere = at - new Date(at).getTimezoneOffset() * MINUTE_MS
    return Math.abs(shownHere) <= LATEST_MS ? inOwnDirection(format.format(shownHere)) : ''
  }
}

/** "Mar 4" */
export const dayText = written({ month: 'short', day: 'numeric' })

/** "3/4/26, 12:30 PM" */
export const timeText = written({ dateStyle: 'short', timeStyle: 'short' })

/** "Wed, Mar 4, 12:30 PM" */
export const momentText = written({
  weekday: 'short',
  month: 'short',
  day: 'numeric',
  hour: 'numeric',
  minute: '2-digit',
})
