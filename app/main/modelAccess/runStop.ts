export type RunStop = ReturnType<typeof createRunStop>

/** What every request of a run listens to, so that the user's Stop ends them all at once. */
export const createRunStop = () => {
  let controller: AbortController | null = null
  // Apart from the signal, which may have fired already when the user presses Stop.
  let stopped = false

  return {
    beginRun: () => {
      controller = new AbortController()
      stopped = false
    },
    stopRun: () => {
      stopped = controller !== null
      controller?.abort()
    },
    isRunStopped: () => stopped,
    /** To be taken when a request starts, and kept. None before the first run. */
    runSignal: () => controller?.signal,
    /** Ends what is under way without being a Stop: after `renewSignal` the run goes on. */
    cancelRequests: () => controller?.abort(),
    renewSignal: () => {
      if (!stopped) controller = new AbortController()
    },
  }
}
