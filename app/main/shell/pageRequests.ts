import type { RequestChannel } from '../../shared/ipc'
import type { BrowserWindow, RequestRegistry, WebContents } from '../platform/platform'

type Dependencies = {
  ipcMain: RequestRegistry
  /** The windows whose pages were given the bridge. */
  getOwnWindows: () => (BrowserWindow | null)[]
}

/** Where the handlers of the pages' requests are registered. The channel says what each takes and answers. */
export const createPageRequests = ({ ipcMain, getOwnWindows }: Dependencies) => {
  const handle = <Argument, Answer>(
    channel: RequestChannel<Argument, Answer>,
    answer: (argument: Argument, sender: WebContents) => Answer | Promise<Answer>,
  ) => {
    ipcMain.handle(channel, ({ sender }, argument) => {
      if (!getOwnWindows().some((window) => window?.webContents === sender)) {
        throw new Error(`${channel} is not for this page`)
      }
      return answer(argument as Argument, sender)
    })
  }
  return { handle }
}
