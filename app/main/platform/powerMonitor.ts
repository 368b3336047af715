/** The user's absence, and that of the computer. In Electron's shape. */
export interface PowerMonitor {
  /** Since the last use of mouse or keyboard, by anybody, in seconds. */
  getSystemIdleTime(): number
  getSystemIdleState(idleThresholdSeconds: number): 'active' | 'idle' | 'locked' | 'unknown'
  /** After a sleep. */
  on(event: 'resume', listener: () => void): unknown
}

/** Keeps the screen from going dark by itself. In Electron's shape. */
export interface PowerSaveBlocker {
  /** Answers what ends it. */
  start(kind: 'prevent-display-sleep'): number
  stop(id: number): unknown
}
