import { setTimeout as sleep } from 'node:timers/promises'
import type { BoxParent, Dialog, MessageBoxOptions } from '../menus'
import { startGtkProgram } from './gtk/gtkProgram'
import type { BoxOrder } from './gtk/messageBox'
import type { LinuxWindow } from './windows/browserWindow'

type Dependencies = {
  /** Path of the program that shows one message box. */
  program: string
}

/** After a crash of the browser, a window is back within this time even on a busy computer. */
const WINDOW_COMES_MS = 10_000

const numberOf = (window: LinuxWindow) => window.getNativeWindowHandle().readUInt32LE()

/** A window that is only being made, or made anew after a crash, would cover its box for good. */
const untilMade = async (window: LinuxWindow) => {
  if (numberOf(window)) return
  const made = new Promise<void>((resolve) => window.once('ready-to-show', resolve))
  await Promise.race([made, sleep(WINDOW_COMES_MS, undefined, { ref: false })])
}

/** Message boxes. One that cannot be shown is answered as if the user had dismissed it. */
export const createDialog = ({ program }: Dependencies): Dialog => ({
  showMessageBox: async (...given: [BoxParent, MessageBoxOptions] | [MessageBoxOptions]) => {
    const [options, window] = given.length === 2 ? [given[1], given[0] as LinuxWindow] : given
    // The first button is usually the one that agrees.
    const { buttons = ['OK'], defaultId = 0, cancelId = buttons.length - 1 } = options
    if (window) await untilMade(window)
    // Some desktops hide a box together with its minimized window.
    const parent = !window || window.isMinimized() ? 0 : numberOf(window)
    let response = cancelId
    const box = startGtkProgram<BoxOrder, number>(program, (chosen) => {
      response = chosen
    })
    box.tell({ ...options, buttons, defaultId, parent })
    await box.ended
    window?.ignoreSecondPress()
    return { response }
  },
})
