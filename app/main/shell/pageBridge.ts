import { type EventChannel, IPC, type RequestChannel } from '../../shared/ipc'
import type { WebContents } from '../platform/browserWindows'
import type { RequestRegistry } from '../platform/platform'

/** The events that are of use only to the page of the main window. */
const OF_MAIN_WINDOW: readonly string[] = [
  IPC.Events.Driving,
  IPC.Events.Planning,
  IPC.Events.Message,
  IPC.Events.ConversationsChanged,
  IPC.Events.MenuCommand,
]

type Dependencies = {
  ipcMain: RequestRegistry
  /** The pages that were given the bridge, that of the main window first. */
  getOwnPages: () => (WebContents | undefined)[]
  /** Fails when a request is about something of another account, which may have been shown until just now. */
  expectOwn: (argument: unknown) => void | Promise<void>
}
export type PageBridge = ReturnType<typeof createPageBridge>

/** The main process's end of the bridge. A channel says what goes over it. */
export const createPageBridge = ({ ipcMain, getOwnPages, expectOwn }: Dependencies) => {
  const isOwn = (page: WebContents) => getOwnPages().includes(page)

  /** Registers the one handler of a request. */
  const handle = <Argument, Answer>(
    channel: RequestChannel<Argument, Answer>,
    answer: (argument: Argument, sender: WebContents) => Answer | Promise<Answer>,
  ) => {
    // A request can leave out all that it could say.
    ipcMain.handle(channel, ({ sender }, argument = {}) => {
      if (!isOwn(sender)) throw new Error(`${channel} is not for this page`)
      const give = () => answer(argument as Argument, sender)
      const expected = expectOwn(argument)
      return expected ? expected.then(give) : give()
    })
  }
  /** Tells every open page that has a use for the event. */
  const tell = <Payload>(channel: EventChannel<Payload>, payload: Payload) => {
    const pages = getOwnPages()
    const concerned = OF_MAIN_WINDOW.includes(channel) ? pages.slice(0, 1) : pages
    for (const page of concerned) page?.send(channel, payload)
  }
  return { handle, tell, isOwn }
}
