/**
 * Some tell the time zone by its file, as in "TZ=:/etc/localtime". Node and Chromium then know no summer time, or no
 * zone at all. To be called before either is asked for a time.
 */
export const nameZone = (env = process.env) => {
  const [, file] = /^:?(\/.+)/.exec(env.TZ ?? '') ?? []
  if (!file) return
  const [, name] = file.split('/zoneinfo/')
  if (name) env.TZ = name
  // The system knows what its own file stands for.
  else delete env.TZ
}
