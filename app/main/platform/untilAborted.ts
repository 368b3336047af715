/** Never completes, and fails as soon as the signal fires. It listens no longer once `over` has fired. */
export const untilAborted = (signal: AbortSignal, over?: AbortSignal) =>
  new Promise<never>((_, reject) => {
    const fail = () => reject(signal.reason)
    if (signal.aborted) fail()
    else signal.addEventListener('abort', fail, { once: true, signal: over })
  })
