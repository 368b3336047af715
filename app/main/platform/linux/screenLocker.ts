import type { Display } from '../desktop'
import { overlap } from './overlap'
import { readGlass, readLook } from './screenshots/windowLook'
import { readChildren } from './xlib/children'
import { isKeyboardHeld } from './xlib/keyboardHeld'
import { screen } from './xlib/screen'
import { getXDisplay, type XDisplay } from './xlib/xDisplay'

/** xsecurelock leaves a line at each side, so that other programs go on drawing. */
const EDGE_PX = 2

/**
 * Whether a program has locked the screen. Most tell nobody, but nearly all cover a whole screen, above the windows of
 * all others, and keep the keyboard to themselves. Open menus do that too, and cover less.
 */
export const isLockerInFront = () => {
  const xDisplay = getXDisplay()
  return (coversScreen(xDisplay) || isSeenThrough(xDisplay)) && isKeyboardHeld(xDisplay)
}

/** xtrlock leaves all to be seen. Its only window is a point without pixels in the corner, which no menu has. */
const isSeenThrough = (xDisplay: XDisplay) =>
  readChildren(xDisplay, xDisplay.root).some((id) => {
    const { x, y, width, height } = readGlass(xDisplay, id) ?? {}
    return x === 0 && y === 0 && width === 1 && height === 1
  })

/** The X server numbers the windows of each client from another multiple of 2 to this power. */
const CLIENT_BITS = 21

const coversScreen = (xDisplay: XDisplay) => {
  const { root, readProperty } = xDisplay
  const [manager = 0] = readProperty(root, '_NET_SUPPORTING_WM_CHECK')
  const managed = readProperty(root, '_NET_CLIENT_LIST')
  const isOfProgram = (id: number): boolean =>
    managed.includes(id) || readChildren(xDisplay, id).some(isOfProgram)

  const displays = screen.getAllDisplays()
  for (const id of readChildren(xDisplay, root).reverse()) {
    const window = readLook(xDisplay, id)
    if (!window) continue
    if (isOfProgram(id)) return false
    // While Alt+Tab is held, Xfce frames the window that comes next, and has the keyboard.
    if (id >>> CLIENT_BITS === manager >>> CLIENT_BITS) continue
    const covers = ({ bounds }: Display) => {
      const { width, height } = overlap(window, bounds)
      return width >= bounds.width - EDGE_PX && height >= bounds.height - EDGE_PX
    }
    if (displays.some(covers)) return true
  }
  return false
}
