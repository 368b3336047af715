import { setTimeout as sleep } from 'node:timers/promises'
import type { Platform } from '../platform/platform'
import type { PowerMonitor } from '../platform/powerMonitor'
import { resolveBrowser } from '../windows/browsers'
import { createWindowList } from '../windows/windowList'
import type { Writing } from './writing'

/**
 * A user who has touched nothing for so long loses no letter to a window that comes by itself, nor answers it unread.
 */
const QUIET_S = 5
const POLL_MS = 250

type Dependencies = Pick<Platform, 'windowList' | 'isOwnProcess'> & {
  powerMonitor: Pick<PowerMonitor, 'getSystemIdleTime'>
  writing: Pick<Writing, 'whenDone'>
  isDriving: () => boolean
}
export type WindowMoments = ReturnType<typeof createWindowMoments>

/** Waits until a window may come that the user has not opened just now. */
export const createWindowMoments = ({
  windowList,
  isOwnProcess,
  powerMonitor,
  writing,
  isDriving,
}: Dependencies) => {
  const { nativeActiveWindow, isOwnWindow } = createWindowList({ windowList, isOwnProcess })
  /**
   * For a window that comes by itself: waits until mouse and keyboard rest, and no agent has them. Answers false once
   * the window is not wanted any more. This keeps no program from ending.
   */
  const forUnasked = async (isWanted = () => true) => {
    while (isWanted()) {
      if (!isDriving() && powerMonitor.getSystemIdleTime() >= QUIET_S) return true
      await sleep(POLL_MS, undefined, { ref: false })
    }
    return false
  }

  /**
   * For a window that the user has asked for some time ago. They may be waiting for it in the program, or in the
   * browser to which it has sent them. In any other program they are at work, and it comes as if unasked. Answers false
   * where they have been in the program, and have gone on from there.
   */
  const forAwaited = async () => {
    const front = await nativeActiveWindow()
    if (isOwnWindow(front)) {
      await writing.whenDone()
      const next = await nativeActiveWindow()
      return !next || isOwnWindow(next)
    }
    if (front?.frontmostApp && !resolveBrowser(front.frontmostApp)) await forUnasked()
    return true
  }
  return { forUnasked, forAwaited }
}
