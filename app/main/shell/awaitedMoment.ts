import type { Platform } from '../platform/platform'
import { resolveBrowser } from '../windows/browsers'
import { GET_WINDOWS_OPTIONS } from '../windows/foregroundCheck'
import type { QuietMoment } from './quietMoment'
import type { Writing } from './writing'

type Dependencies = Pick<Platform, 'windowList' | 'isOwnProcess'> & {
  writing: Pick<Writing, 'whenDone'>
  quietMoment: QuietMoment
}

/**
 * Waits until a window may come for which the user has asked some time ago. Whoever waits for it is in the program, or
 * in the browser to which it has sent them, and anybody else is at work.
 */
export const createAwaitedMoment =
  ({ windowList, isOwnProcess, writing, quietMoment }: Dependencies) =>
  async () => {
    const front = await windowList.activeWindow(GET_WINDOWS_OPTIONS).catch(() => undefined)
    const { processId, name } = front?.owner ?? {}
    if (processId && isOwnProcess(processId)) await writing.whenDone()
    else if (name && !resolveBrowser(name)) await quietMoment()
  }
