/** The window in front. */
export type FrontWindow = {
  /** The system's number for it. */
  id?: number
  app: string
  title: string
  /** Whether it is the program's own. */
  ours: boolean
  pid: number | null
  /** Where it is on the screen. Only known where a later click counts on it, and as far as the system tells. */
  place?: { x?: number; y?: number; width?: number; height?: number }
}
