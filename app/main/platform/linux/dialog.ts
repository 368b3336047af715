import type { BoxParent, Dialog, MessageBoxOptions } from '../menus'
import { startGtkProgram } from './gtk/gtkProgram'
import type { Question } from './gtk/messageBox'

/** The program at `path` shows one message box. Where it cannot, the answer is that of a dismissed one. */
export const createDialog = (path: string): Dialog => ({
  showMessageBox: async (...given: [BoxParent, MessageBoxOptions] | [MessageBoxOptions]) => {
    const [options, window] = given.length === 2 ? [given[1], given[0]] : given
    // The first button is usually the one that agrees.
    const { buttons = ['OK'], defaultId = 0, cancelId = buttons.length - 1 } = options
    // Some desktops hide a box together with its minimized window.
    const parent = window?.isMinimized() ? 0 : window?.getNativeWindowHandle().readUInt32LE()
    let response = cancelId
    const box = startGtkProgram<Question, number>(path, (chosen) => {
      response = chosen
    })
    box.tell({ ...options, buttons, defaultId, parent })
    await box.ended
    return { response }
  },
})
