import { setTimeout as sleep } from 'node:timers/promises'

/** Waits for what takes longer on a busy machine, and answers it once it is neither false nor missing. */
export const waitUntil = async <Seen>(
  what: string,
  look: () => Seen | Promise<Seen>,
  timeoutMs = 15_000,
) => {
  for (const end = Date.now() + timeoutMs; Date.now() < end; await sleep(20)) {
    const seen = await look()
    if (seen) return seen as Exclude<Seen, false | null | undefined>
  }
  throw new Error(`still waiting after ${timeoutMs} ms: ${what}`)
}
