/** The window in front. */
export type FrontWindow = {
  /** The system's number for it. */
  id?: number
  app: string
  title: string
  /** Whether it is the program's own. */
  ours: boolean
  pid: number | null
  /** Where it is on the screen, as far as the system tells, and somebody has to know later. */
  place?: { x?: number; y?: number; width?: number; height?: number }
}
