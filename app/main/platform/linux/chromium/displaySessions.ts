import { setTimeout as sleep } from 'node:timers/promises'
import type { ProcessGone } from '../../platform'
import { startBrowser } from './browser'
import { type OpenWindow, startDisplayedBrowser } from './displayedBrowser'
import { createPresentBrowser } from './presentBrowser'

const RETRY_MS = 1000
/** A display that is away for longer has ended together with the user's session. */
const MOST_RETRIES = 10

type Dependencies = {
  /** Switches of Chromium besides those that it always gets. */
  switches: string[]
  browserGone: (details: ProcessGone) => void
  /** Called for each new display, too. */
  screenChanged: () => void
  /** Called when no window will come. The reason is a sentence for the user. */
  giveUp: (reason: Error) => void
}

/** Opens windows on the present browser, or on a new one when that or its display has gone. */
export const createDisplaySessions = ({
  switches,
  browserGone,
  screenChanged,
  giveUp,
}: Dependencies) => {
  const browser = createPresentBrowser({
    start: async () => {
      const browser = await startDisplayedBrowser(() => startBrowser(switches))
      screenChanged()
      browser.onScreenChange(screenChanged)
      return browser
    },
    browserGone,
  })
  let hasOpened = false
  let isEnding = false

  const openWindow = async (): Promise<OpenWindow> => {
    for (let retries = 0; ; retries++) {
      try {
        const { openWindow } = await browser.get()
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
    await browser.end()
  }
  return { start: browser.get, openWindow, isBrowser: browser.isBrowser, end }
}
