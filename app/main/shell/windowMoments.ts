import { setTimeout as sleep } from 'node:timers/promises'
import type { Platform } from '../platform/platform'
import type { PowerMonitor } from '../platform/powerMonitor'
import { resolveBrowser } from '../windows/browsers'
import { createWindowList } from '../windows/windowList'
import type { Writing } from './writing'

/** Who has touched nothing for so long loses no letter to a window that comes by itself, and answers none unread. */
const QUIET_S = 5
const POLL_MS = 250

type Dependencies = Pick<Platform, 'windowList' | 'isOwnProcess'> & {
  powerMonitor: Pick<PowerMonitor, 'getSystemIdleTime'>
  writing: Pick<Writing, 'whenDone'>
  isDriving: () => boolean
}
export type WindowMoments = ReturnType<typeof createWindowMoments>

/** Waits for the moment at which a window may come that the user has not opened just now. */
export const createWindowMoments = ({
  windowList,
  isOwnProcess,
  powerMonitor,
  writing,
  isDriving,
}: Dependencies) => {
  const { nativeActiveWindow, isOwnWindow } = createWindowList({ windowList, isOwnProcess })
  /**
   * For a window that comes by itself. It waits until mouse and keyboard rest, and no agent has them, and answers false
   * once the window is not wanted any more. The program may end meanwhile.
   */
  const forUnasked = async (isWanted = () => true) => {
    while (isWanted()) {
      if (!isDriving() && powerMonitor.getSystemIdleTime() >= QUIET_S) return true
      await sleep(POLL_MS, undefined, { ref: false })
    }
    return false
  }

  /**
   * For a window for which the user has asked some time ago. Whoever waits for it is in the program, or in the browser to
   * which it has sent them, and anybody else is at work.
   */
  const forAwaited = async () => {
    const front = await nativeActiveWindow()
    if (isOwnWindow(front)) await writing.whenDone()
    else if (front?.frontmostApp && !resolveBrowser(front.frontmostApp)) await forUnasked()
  }
  return { forUnasked, forAwaited }
}
