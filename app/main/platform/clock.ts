/** The time as tests hand it in. What is missing is the system's own. Timers fire once. */
export type Clock = {
  now?: () => number
  setTimer?: (run: () => void, ms: number) => Timer
  clearTimer?: (timer: Timer) => void
}
export type Timer = ReturnType<typeof setTimeout> | number
