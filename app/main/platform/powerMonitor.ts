/** Tells for how long the user has been away, and that the computer was asleep. */
export interface PowerMonitor {
  /** Seconds since mouse or keyboard were last used, by anybody. */
  getSystemIdleTime(): number
  getSystemIdleState(idleThresholdSeconds: number): 'active' | 'idle' | 'locked' | 'unknown'
  /** Ends a screen saver that asks for no password, as any key does. Exists where one cannot be told from a locked screen. */
  endScreenSaver?(): void
  /** Comes after a sleep. */
  on(event: 'resume', listener: () => void): unknown
}

/** Whether nobody can use the computer before its user has unlocked the screen. */
export const isScreenLocked = (powerMonitor: Pick<PowerMonitor, 'getSystemIdleState'>) =>
  powerMonitor.getSystemIdleState(1) === 'locked'

/** Keeps the screen from going dark by itself. */
export interface PowerSaveBlocker {
  /** Answers the id that `stop` takes. */
  start(kind: 'prevent-display-sleep'): number
  stop(id: number): unknown
}
