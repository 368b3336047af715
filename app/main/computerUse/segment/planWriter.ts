import { setTimeout as sleep } from 'node:timers/promises'

/** The least time between two writes for which nobody waits. A run changes its plan several times a second. */
export const REST_MS = 1000

/**
 * Writes a run's plan while the run goes on, since a save takes long when the chat, or the list of all chats, is long.
 * Of several changes only the newest state is written.
 */
export const createPlanWriter = (write: () => Promise<unknown>) => {
  let isDue = false
  let writing: Promise<void> | null = null
  let failure: { error: unknown } | null = null
  let rest = new AbortController()

  const writeAll = async () => {
    rest = new AbortController()
    while (isDue && !failure) {
      // Whatever changes together is written together.
      await null
      isDue = false
      await write().catch((error) => {
        failure = { error }
      })
      await sleep(REST_MS, null, { signal: rest.signal }).catch(() => {})
    }
    writing = null
  }
  const failIfLost = () => {
    if (failure) throw failure.error
  }
  return {
    /** Fails when an earlier write did. An urgent save does not wait for the time between two writes. */
    save: ({ isUrgent = false } = {}) => {
      failIfLost()
      isDue = true
      writing ??= writeAll()
      if (isUrgent) rest.abort()
    },
    /** Settles once all is written, and fails when a write did. */
    whenWritten: async () => {
      rest.abort()
      await writing
      failIfLost()
    },
  }
}
