import { hrtime } from 'node:process'
import { runHistory } from './runHistory'

/** Most of a history is waiting. */
const AT_ONCE = 12

type Options = {
  first: number
  count: number
  /** No history begins later than that. */
  seconds?: number
}

/** Runs a history for each seed from the first one on. Answers those in which something went wrong. */
export const runHistories = async ({
  first,
  count,
  seconds = Number.POSITIVE_INFINITY,
}: Options) => {
  // This clock does not hurry.
  const begin = hrtime()
  const failed: { seed: number; problems: string[] }[] = []
  let next = first
  const runNext = async () => {
    while (next < first + count && hrtime(begin)[0] < seconds) {
      const seed = next++
      const { problems } = await runHistory(seed).catch((error) => ({ problems: [String(error)] }))
      if (problems.length > 0) failed.push({ seed, problems })
    }
  }
  await Promise.all(Array.from({ length: AT_ONCE }, runNext))
  return failed
}
