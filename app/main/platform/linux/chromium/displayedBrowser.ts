import { watchMousePresses } from '../x11/mousePresses'
import { catchNewWindows } from '../x11/newWindows'
import { connectToXServer } from '../x11/xServer'
import type { Browser } from './chromium'

export type DisplayedBrowser = Awaited<ReturnType<typeof startDisplayedBrowser>>
export type OpenWindow = Awaited<ReturnType<DisplayedBrowser['openWindow']>>

/** Starts a browser together with the display that it draws on: one does not outlive the other. */
export const startDisplayedBrowser = async (startBrowser: () => Browser & { end: () => void }) => {
  const xServer = await connectToXServer()
  const browser = startBrowser()
  const { windowClass, processId = 0 } = browser
  const newWindows = catchNewWindows({ xServer, windowClass, processId })
  const { wasMousePressed } = watchMousePresses(xServer)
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
      /** The window comes later than its page, which can load meanwhile. */
      native: untilEnded(newWindows.waitFor(number)),
      ended: Promise.race([openPage.closed, ended]),
      wasMousePressed,
    }
  }
  return {
    processId: browser.processId,
    session: browser.session,
    ended,
    openWindow,
    onScreenChange: xServer.onScreenChange,
    end: browser.end,
  }
}
