import { setTimeout as sleep } from 'node:timers/promises'
import { startBrowser } from './chromium/browser'
import { connectToDesktop } from './x11/desktop'
import { catchNewWindows } from './x11/newWindows'

const RETRY_MS = 1000

type Session = Awaited<ReturnType<typeof startSession>>
export type OpenWindow = Awaited<ReturnType<Session['openWindow']>>

/** Opens windows, on a new browser whenever the last one or its display has gone. */
export const createDisplaySession = (switches: string[]) => {
  let session: Promise<Session> | undefined

  /** Fails when no display answers. */
  const start = () => {
    const started = startSession(switches)
    const forget = () => {
      if (session === started) session = undefined
    }
    started.then(({ ended }) => ended.then(forget), forget)
    session = started
    return started
  }
  const openWindow = async (): Promise<OpenWindow> => {
    for (;;) {
      try {
        const { openWindow } = await (session ?? start())
        return await openWindow()
      } catch {
        await sleep(RETRY_MS)
      }
    }
  }
  const end = async () => (await session)?.end()

  return { start, openWindow, end }
}

/** A browser and the display that it draws on: one does not outlive the other. */
const startSession = async (switches: string[]) => {
  const desktop = await connectToDesktop()
  const newWindows = catchNewWindows(desktop)
  const browser = startBrowser(switches)
  const ended = browser.ended.finally(() => desktop.X.terminate())

  const untilEnded = <Thing>(thing: Promise<Thing>) =>
    Promise.race([
      thing,
      ended.then(() => {
        throw new Error('the browser has gone')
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
    }
  }
  const end = () => {
    browser.end()
    return ended
  }
  return { ended, openWindow, end }
}
