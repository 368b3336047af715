const LATEST_MS = 8.64e15
/** Writes nothing for what is no time: a single odd entry would take its whole list away. */
const written = (format: Intl.DateTimeFormat) => (at: number) =>
  Math.abs(at) <= LATEST_MS ? format.format(at) : ''

/** "Mar 4" */
export const dayText = written(
  new Intl.DateTimeFormat(undefined, { month: 'short', day: 'numeric' }),
)

/** "3/4/26, 12:30 PM" */
export const timeText = written(
  new Intl.DateTimeFormat(undefined, { dateStyle: 'short', timeStyle: 'short' }),
)
