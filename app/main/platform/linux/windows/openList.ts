import { readLook } from '../screenshots/windowLook'
import { readChildren } from '../xlib/children'
import { isOfType } from '../xlib/windowList'
import { getXDisplay } from '../xlib/xDisplay'

/**
 * Whether a browser's window has a list of choices open, or a calendar, each of which is a window of its own. What it
 * suggests while somebody types does not count, since no key that comes from the program closes that.
 */
export const hasListOpen = (window: number) => {
  const xDisplay = getXDisplay()
  const processOf = (id: number) => xDisplay.readProperty(id, '_NET_WM_PID')[0]
  return readChildren(xDisplay, xDisplay.root).some(
    (id) =>
      isOfType(xDisplay, id, ['MENU']) &&
      processOf(id) === processOf(window) &&
      readLook(xDisplay, id) !== undefined,
  )
}
