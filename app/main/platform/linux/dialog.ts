import type { BoxParent, Dialog, MessageBoxOptions } from '../menus'
import { startGtkProgram } from './gtk/gtkProgram'
import type { BoxOrder } from './gtk/messageBox'
import type { LinuxWindow } from './windows/browserWindow'

type Dependencies = {
  /** Path of the program that shows one message box. */
  program: string
}

/** Message boxes. One that cannot be shown is answered as if the user had dismissed it. */
export const createDialog = ({ program }: Dependencies): Dialog => ({
  showMessageBox: async (...given: [BoxParent, MessageBoxOptions] | [MessageBoxOptions]) => {
    const [options, window] = given.length === 2 ? [given[1], given[0] as LinuxWindow] : given
    // The first button is usually the one that agrees.
    const { buttons = ['OK'], defaultId = 0, cancelId = buttons.length - 1 } = options
    // Some desktops hide a box together with its minimized window.
    const parent = window?.isMinimized() ? 0 : window?.getNativeWindowHandle().readUInt32LE()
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
