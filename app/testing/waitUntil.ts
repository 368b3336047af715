import { setTimeout as sleep } from 'node:timers/promises'

/** How long the tests wait for anything at the most. */
export const PATIENCE_MS = 60_000

/** Waits for what takes longer on a busy machine, and answers it once it is neither false nor missing. */
export const waitUntil = async <Seen>(
  what: string,
  look: () => Seen | Promise<Seen>,
  timeoutMs = PATIENCE_MS,
) => {
  for (const end = Date.now() + timeoutMs; Date.now() < end; await sleep(20)) {
    const seen = await look()
    if (seen) return seen as Exclude<Seen, false | null | undefined>
  }
  throw new Error(`still waiting after ${timeoutMs} ms: ${what}`)
}

const AGAIN_MS = 3000

/**
 * Acts until something has come of it. A busy desktop misses a key now and then, but what takes long to do needs its time
 * to show as well.
 */
export const actUntil = <Seen>(
  what: string,
  act: () => Promise<unknown>,
  look: () => Seen | Promise<Seen>,
) => {
  let lastAct = Number.NEGATIVE_INFINITY
  return waitUntil(what, async () => {
    const seen = await look()
    if (!seen && Date.now() - lastAct > AGAIN_MS) {
      await act()
      lastAct = Date.now()
    }
    return seen
  })
}
