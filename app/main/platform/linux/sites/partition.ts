import { setTimeout as sleep } from 'node:timers/promises'
import type { ProcessGone } from '../../platform'
import type { Partition } from '../../siteWindows'
import {
  type DisplayedBrowser,
  type OpenWindow,
  startDisplayedBrowser,
} from '../chromium/displayedBrowser'
import { createPresentBrowser } from '../chromium/presentBrowser'
import { createCookies } from './cookies'
import { openProfile, removeProfile } from './profile'
import { startSiteBrowser } from './siteBrowser'

/** After a window there often comes another one, or a question about its cookies. */
const REST_MS = 10_000
/** A browser that crashed may still be dying on the profile, and another one then ends at once. */
const RETRY_MS = 500
const MOST_TRIES = 30

type Dependencies = {
  /** Where the partition is kept. */
  folder: string
  /** Switches of Chromium besides those that it always gets. */
  switches: string[]
  browserGone: (details: ProcessGone) => void
}

/** What sites have stored, and the windows that share it. Their browser runs for as long as somebody uses it. */
export const createPartition = ({ folder, switches, browserGone }: Dependencies) => {
  let users = 0
  let rest: NodeJS.Timeout | undefined
  /** Settles when no earlier browser uses the profile any more. */
  let whenFree: Promise<unknown> = Promise.resolve()

  const start = async (triesLeft = MOST_TRIES): Promise<DisplayedBrowser> => {
    const browser = await startDisplayedBrowser(() =>
      startSiteBrowser(openProfile(folder), switches),
    )
    try {
      // Before it answers, a window that is asked for would become a browser of its own.
      await browser.session.ask('Browser.getVersion')
      return browser
    } catch (error) {
      if (triesLeft === 1) throw error
      await sleep(RETRY_MS)
      return start(triesLeft - 1)
    }
  }
  const browser = createPresentBrowser({
    start: async () => {
      await whenFree
      return start()
    },
    browserGone,
  })

  const end = async () => {
    clearTimeout(rest)
    whenFree = Promise.all([whenFree, browser.end()])
    await whenFree
  }
  const use = async <Result>(task: (browser: DisplayedBrowser) => Promise<Result>) => {
    users += 1
    clearTimeout(rest)
    try {
      return await task(await browser.get())
    } finally {
      users -= 1
      if (users === 0) rest = setTimeout(end, REST_MS).unref()
    }
  }

  const openWindow = () =>
    new Promise<OpenWindow>((resolve, reject) => {
      use(async ({ openWindow }) => {
        const opened = await openWindow()
        resolve(opened)
        await opened.ended
      }).catch(reject)
    })
  const partition: Partition = {
    cookies: createCookies({
      ask: (...question) => use(({ session }) => session.ask(...question)),
    }),
    /** Closes the windows as well. */
    clearStorageData: async () => {
      const cleared = end().then(() => removeProfile(folder))
      whenFree = cleared.catch(() => {})
      await cleared
    },
  }
  return { ...partition, openWindow, isBrowser: browser.isBrowser, end }
}
