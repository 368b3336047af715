import { setTimeout as sleep } from 'node:timers/promises'
import { readLook } from './screenshots/windowLook'
import { readChildren } from './xlib/children'
import { listKeysDown } from './xlib/heldInput'
import { isKeyboardHeld } from './xlib/keyboardHeld'
import { isOfType } from './xlib/windowList'
import { getXDisplay, type XDisplay } from './xlib/xDisplay'

const POLL_MS = 20
/** A second. Whoever holds a key for longer is at work. */
const MOST_LOOKS = 50

/** Whether a menu has the keyboard. Answers once no key is down, such as those of the chord that has stopped a run. */
export const isMenuOpen = async () => {
  for (let looks = 0; looks < MOST_LOOKS && hasKeyboard(); looks++) {
    if (listKeysDown().length === 0) return true
    await sleep(POLL_MS)
  }
  return false
}

/**
 * Whether a menu, or the list of a field, keeps the keyboard to itself. Other windows do that, too, such as one that
 * shows another computer.
 */
const hasKeyboard = () => {
  const xDisplay = getXDisplay()
  const menus = listShown(xDisplay, ['DROPDOWN_MENU', 'POPUP_MENU', 'MENU', 'COMBO'])
  return (menus.length > 0 || isJavaInFront(xDisplay)) && isKeyboardHeld(xDisplay)
}

/** Java draws its menus within the window where there is room. It keeps the keyboard for nothing else. */
const isJavaInFront = (xDisplay: XDisplay) => {
  const { root, readProperty } = xDisplay
  const [front = 0] = readProperty(root, '_NET_ACTIVE_WINDOW')
  return readChildren(xDisplay, front).some((id) =>
    Buffer.from(readProperty(id, 'WM_CLASS')).includes('FocusProxy'),
  )
}

/**
 * Whether a browser's window has a list of choices open, or a calendar. What it suggests while somebody types does not
 * count, since no key that comes from the program closes that.
 */
export const hasListOpen = (window: number) => {
  const xDisplay = getXDisplay()
  const processOf = (id: number) => xDisplay.readProperty(id, '_NET_WM_PID')[0]
  return listShown(xDisplay, ['MENU']).some((id) => processOf(id) === processOf(window))
}

/** Each menu is a window of its own, which no window manager lists. */
const listShown = (xDisplay: XDisplay, types: string[]) =>
  readChildren(xDisplay, xDisplay.root).filter(
    (id) => isOfType(xDisplay, id, types) && readLook(xDisplay, id),
  )
