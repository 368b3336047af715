/**
 * Gives the time zone a name that Node and Chromium know. Some systems tell it by its file, as in "TZ=:/etc/localtime",
 * or by the hours that it is behind, as in "TZ=JST-9", and both then know no summer time, or no zone at all. To be
 * called before either is asked for a time.
 */
export const nameZone = (env = process.env) => {
  const given = env.TZ?.replace(/^:/, '') ?? ''
  const [, hours, more] = HOURS_BEHIND.exec(given) ?? []
  // Some of these are names as well, such as "EST5EDT".
  if (!given.startsWith('/') && (!hours || isZone(given))) return
  const [, ofFile] = given.split('/zoneinfo/')
  const name = hours && !more ? `Etc/GMT${Number(hours) < 0 ? '' : '+'}${Number(hours)}` : ofFile
  if (name && isZone(name)) env.TZ = name
  // The system knows what its own file stands for, and mostly has the same summer time.
  else delete env.TZ
}

/** What follows the hours tells of minutes, or of summer time. */
const HOURS_BEHIND = /^(?:<[^>]+>|[a-z]{3,})([+-]?\d+)(.*)/i

const isZone = (timeZone: string) => {
  try {
    return Boolean(new Intl.DateTimeFormat('en', { timeZone }))
  } catch {
    return false
  }
}
