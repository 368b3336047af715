/** Handed in by tests; otherwise the system's own. Timers fire once. */
export type Clock = {
  now?: () => number
  setTimer?: (run: () => void, ms: number) => Timer
  clearTimer?: (timer: Timer) => void
}
export type Timer = ReturnType<typeof setTimeout> | number
