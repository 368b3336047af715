import { unlessAborted } from '../../../platform/unlessAborted'

/** What the service answers, or nothing once the user has stopped the run: it may not answer for a minute. */
export const unlessStopped = <Answer>(signal: AbortSignal | undefined, answer: Promise<Answer>) =>
  unlessAborted(signal, answer).catch((error) => {
    if (!signal?.aborted) throw error
    return undefined
  })
