import { setTimeout as sleep } from 'node:timers/promises'
import type { PowerMonitor } from '../platform/powerMonitor'

/** Who has touched nothing for so long loses no letter to a window that comes by itself, and answers none unread. */
const QUIET_S = 5
const POLL_MS = 250

type Dependencies = {
  powerMonitor: Pick<PowerMonitor, 'getSystemIdleTime'>
  isDriving?: () => boolean
}
export type QuietMoment = ReturnType<typeof createQuietMoment>

/**
 * Waits until mouse and keyboard rest, and no agent has them. Answers false once that is not wanted any more. The
 * program may end meanwhile.
 */
export const createQuietMoment =
  ({ powerMonitor, isDriving }: Dependencies) =>
  async (isWanted = () => true) => {
    while (isWanted()) {
      if (!isDriving?.() && powerMonitor.getSystemIdleTime() >= QUIET_S) return true
      await sleep(POLL_MS, undefined, { ref: false })
    }
    return false
  }
