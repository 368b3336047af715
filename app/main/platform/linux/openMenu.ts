import { setTimeout as sleep } from 'node:timers/promises'
import { readLook } from './screenshots/windowLook'
import { readChildren } from './xlib/children'
import { listKeysDown } from './xlib/heldInput'
import { isKeyboardHeld } from './xlib/keyboardHeld'
import { isOfType } from './xlib/windowList'
import { getXDisplay } from './xlib/xDisplay'

const MENUS = ['DROPDOWN_MENU', 'POPUP_MENU', 'COMBO']
const POLL_MS = 20
/** A second. Whoever holds a key for longer is at work. */
const MOST_LOOKS = 50

/** Answers once no key is down, such as those of the chord that has stopped a run. */
export const isMenuOpen = async () => {
  for (let looks = 0; looks < MOST_LOOKS && hasKeyboard(); looks++) {
    if (listKeysDown().length === 0) return true
    await sleep(POLL_MS)
  }
  return false
}

/**
 * Whether a menu, or the list of a field, keeps the keyboard to itself. Others do that, too, such as a window that shows
 * another computer.
 */
const hasKeyboard = () => {
  const xDisplay = getXDisplay()
  const isMenu = (id: number) => isOfType(xDisplay, id, MENUS) && readLook(xDisplay, id)
  return readChildren(xDisplay, xDisplay.root).some(isMenu) && isKeyboardHeld(xDisplay)
}
