/** How much longer something should take, or how long it has taken already. Both are in whole seconds. */
export const etaText = (etaSeconds: number, elapsedSeconds: number) => {
  const left = etaSeconds - elapsedSeconds
  if (left > 0) return `about ${formatDuration(left)} remaining`
  const elapsed = formatDuration(elapsedSeconds)
  if (etaSeconds) return `taking longer than usual… ${elapsed} so far`
  return elapsedSeconds ? `${elapsed} elapsed` : ''
}

const formatDuration = (totalSeconds: number) => {
  const seconds = totalSeconds % 60
  const minutes = (totalSeconds - seconds) / 60
  return minutes ? `${minutes}m ${String(seconds).padStart(2, '0')}s` : `${seconds}s`
}
