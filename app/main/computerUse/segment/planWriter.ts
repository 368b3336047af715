/**
 * Writes a run's plan while the run goes on, since a save takes as long as the chat is. Of several changes only the
 * newest state is written.
 */
export const createPlanWriter = (write: () => Promise<unknown>) => {
  let isDue = false
  let writing: Promise<void> | null = null
  let failure: { error: unknown } | null = null

  const writeAll = async () => {
    while (isDue && !failure) {
      // Whatever changes together is written together.
      await null
      isDue = false
      await write().catch((error) => {
        failure = { error }
      })
    }
    writing = null
  }
  const failIfLost = () => {
    if (failure) throw failure.error
  }
  return {
    /** It fails when an earlier write did. */
    save: () => {
      failIfLost()
      isDue = true
      writing ??= writeAll()
    },
    /** Settles once all is written, and fails when a write did. */
    whenWritten: async () => {
      await writing
      failIfLost()
    },
  }
}
