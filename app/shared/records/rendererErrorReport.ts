/** An error that no code of a page caught. */
export type RendererErrorReport = {
  kind: 'error' | 'unhandledrejection'
  name: string | null
  message: string
  stackTop: string | null
  /** Of an "error" event only. */
  source?: string | null
  line?: number | null
}
