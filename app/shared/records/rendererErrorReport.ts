/** An error that no code of a page caught. */
export type RendererErrorReport = {
  kind: 'error' | 'unhandledrejection'
  name: string | null
  message: string
  stackTop: string | null
  /** Only an "error" event tells this, and the line. */
  source?: string | null
  line?: number | null
}
