import type { BrowserWindow } from '../platform/browserWindows'
import type { MessageBoxOptions } from '../platform/menus'
import type { Platform } from '../platform/platform'
import { bringOnScreen, isPutAway } from './bringToFront'

type Dependencies = Pick<Platform, 'dialog'> & { getMainWindow: () => BrowserWindow | null }
export type ShowMessageBox = (options: MessageBoxOptions) => Promise<{ response: number }>

/** A box belongs to the main window, and brings it back when it is hidden. Without a window the box stands alone. */
export const createMessageBox =
  ({ dialog, getMainWindow }: Dependencies): ShowMessageBox =>
  (options) => {
    const window = getMainWindow()
    if (!window) return dialog.showMessageBox(options)
    if (isPutAway(window)) bringOnScreen(window)
    return dialog.showMessageBox(window, options)
  }
