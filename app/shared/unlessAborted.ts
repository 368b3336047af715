/** Never completes, and fails as soon as the signal fires. It listens no longer once `over` has fired. */
export const untilAborted = (signal: AbortSignal, over?: AbortSignal) =>
  new Promise<never>((_, reject) => {
    const fail = () => reject(signal.reason)
    if (signal.aborted) fail()
    else signal.addEventListener('abort', fail, { once: true, signal: over })
  })

/** What the work gives, unless the signal fires first. The work itself goes on. */
export const unlessAborted = async <Value>(
  signal: AbortSignal | undefined,
  work: Value | Promise<Value>,
) => {
  if (!signal) return work
  const over = new AbortController()
  try {
    return await Promise.race([work, untilAborted(signal, over.signal)])
  } finally {
    // The race would otherwise listen on, and keep the value in memory, for as long as the signal lives.
    over.abort()
  }
}
