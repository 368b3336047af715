/** The user's absence, and that of the computer. In Electron's shape. */
export interface PowerMonitor {
  /** Since the last use of mouse or keyboard, by anybody, in seconds. */
  getSystemIdleTime(): number
  getSystemIdleState(idleThresholdSeconds: number): 'active' | 'idle' | 'locked' | 'unknown'
  /** After a sleep. */
  on(event: 'resume', listener: () => void): unknown
}
