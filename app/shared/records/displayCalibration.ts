/** Where the pointer lands on one display: a command c takes it to scale * c + offset, on each axis. */
export type DisplayCalibration = {
  version: number
  scaleX: number
  scaleY: number
  offsetX: number
  offsetY: number
  /** How far the check landed from its point. Absent when it could not be read. */
  maxError?: number
  /** The check landed close enough. */
  converged: boolean
  /** The measurement was cut short. */
  skipped: boolean
  /** The display has to be measured anew. */
  stale?: boolean
  updatedAt: number
  displayKey: string
  log: string[]
}
