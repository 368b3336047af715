/** The window in front. */
export type FrontWindow = {
  /** The system's number for it. */
  id?: number
  app: string
  title: string
  /** Whether it is the program's own. */
  ours: boolean
  pid: number | null
}
