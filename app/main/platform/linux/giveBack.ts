import { setTimeout as sleep } from 'node:timers/promises'
import { clipboard } from './clipboard/clipboard'
import { releaseHeldInput } from './xlib/heldInput'

/**
 * By then even a busy program has read what the agent has pasted into it. Sooner, it would get the user's text instead.
 */
const LATEST_READ_MS = 1500

/**
 * To be called when the program was killed: what it still pressed would stay down for the user, and the text that they
 * had copied would be gone.
 */
export const giveBack = async (copied: string | null) => {
  releaseHeldInput()
  if (!copied) return
  await sleep(LATEST_READ_MS)
  // Whatever is there by now is newer.
  if (!(await clipboard.readText())) await clipboard.writeText(copied)
}
