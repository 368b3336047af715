const isChosenByUser = Boolean(process.env.TZ)

/** The computer's time zone, which may have changed since the program began. */
export const localZone = () => {
  // Node keeps the zone that it started with until this variable changes.
  if (!isChosenByUser) delete process.env.TZ
  const { timeZone } = Intl.DateTimeFormat().resolvedOptions()
  // There is no zone where the variable names one that nobody knows.
  return !timeZone || timeZone === 'Etc/Unknown' ? 'UTC' : timeZone
}
