import type { RequestChannel } from '../../shared/ipc'
import type { RequestRegistry, WebContents } from '../platform/platform'

type Dependencies = {
  ipcMain: RequestRegistry
  /** Those that were given the bridge. */
  getOwnPages: () => (WebContents | undefined)[]
}

/** Where the handlers of the pages' requests are registered. The channel says what each takes and answers. */
export const createPageRequests = ({ ipcMain, getOwnPages }: Dependencies) => {
  const handle = <Argument, Answer>(
    channel: RequestChannel<Argument, Answer>,
    answer: (argument: Argument, sender: WebContents) => Answer | Promise<Answer>,
  ) => {
    ipcMain.handle(channel, ({ sender }, argument) => {
      if (!getOwnPages().includes(sender)) throw new Error(`${channel} is not for this page`)
      return answer(argument as Argument, sender)
    })
  }
  return { handle }
}
