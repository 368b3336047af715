import { setTimeout as sleep } from 'node:timers/promises'
import type { ProcessGone } from '../platform'
import { startBrowser } from './chromium/browser'
import { watchMousePresses } from './x11/mousePresses'
import { catchNewWindows } from './x11/newWindows'
import { connectToXServer } from './x11/xServer'

const RETRY_MS = 1000
/** A display that is away for longer has ended together with the user's session. */
const MOST_RETRIES = 10

type Session = Awaited<ReturnType<typeof startSession>>
export type OpenWindow = Awaited<ReturnType<Session['openWindow']>>
type Dependencies = {
  /** Chromium's, besides those that it always gets. */
  switches: string[]
  browserGone: (details: ProcessGone) => void
  /** No window will come. The reason is a sentence for the user. */
  giveUp: (reason: Error) => void
}

/** Opens windows: on the present browser, or on a new one when that or its display has gone. */
export const createDisplaySessions = ({ switches, browserGone, giveUp }: Dependencies) => {
  let session: Promise<Session> | undefined
  let browserProcess: number | undefined
  let hasOpened = false
  let isEnding = false

  /** Fails when no display answers. */
  const start = async () => {
    session = startSession(switches)
    try {
      const { ended, processId } = await session
      browserProcess = processId
      ended.then((details) => {
        session = undefined
        browserProcess = undefined
        if (!isEnding) browserGone(details)
      })
    } catch (error) {
      session = undefined
      throw error
    }
    return session
  }
  const openWindow = async (): Promise<OpenWindow> => {
    for (let retries = 0; ; retries++) {
      try {
        const { openWindow } = await (session ?? start())
        const opened = await openWindow()
        hasOpened = true
        return opened
      } catch (error) {
        // What has never worked will not work later either.
        const isHopeless = !hasOpened || retries === MOST_RETRIES
        if (isHopeless && !isEnding) giveUp(error as Error)
        await sleep(RETRY_MS)
      }
    }
  }
  const end = async () => {
    isEnding = true
    // One that fails to start has nothing to end.
    const present = await session?.catch(() => undefined)
    present?.end()
    await present?.ended
  }
  return {
    start,
    openWindow,
    /** Whether the process is the present browser, to which all windows belong. */
    isBrowser: (processId: number) => processId === browserProcess,
    end,
  }
}

/** A browser and the display that it draws on: one does not outlive the other. */
const startSession = async (switches: string[]) => {
  const xServer = await connectToXServer()
  const newWindows = catchNewWindows(xServer)
  const { wasMousePressed } = watchMousePresses(xServer)
  const browser = startBrowser(switches)
  const ended = browser.ended.finally(() => xServer.X.terminate())

  const untilEnded = <Thing>(thing: Promise<Thing>) =>
    Promise.race([
      thing,
      ended.then(({ reason }) => {
        const why = browser.getLastWords() || reason
        throw new Error(`VelmoLink has no window, because Chromium ended: ${why}`)
      }),
    ])
  const openWindow = async () => {
    const { number, page } = browser.openWindow()
    const openPage = await untilEnded(page)
    return {
      page: openPage,
      /** Comes later than the page, which can load meanwhile. */
      native: untilEnded(newWindows.window(number)),
      ended: Promise.race([openPage.closed, ended]),
      wasMousePressed,
    }
  }
  return { processId: browser.processId, ended, openWindow, end: browser.end }
}
