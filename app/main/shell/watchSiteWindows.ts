import { setTimeout as sleep } from 'node:timers/promises'
import type { BrowserWindow } from '../platform/browserWindows'
import type { Platform } from '../platform/platform'
import type { SiteWindow } from '../platform/siteWindows'
import type { Writing } from './writing'

const POLL_MS = 500
/** Whoever has touched nothing for so long may have left the window open for later. */
const LEFT_AFTER_S = 60

type Dependencies = Pick<Platform, 'app' | 'powerMonitor'> & {
  getMainWindow: () => BrowserWindow | null
  writing: Pick<Writing, 'note' | 'leave'>
}

/**
 * Notes when the user is at work in a window of a site, whose pages tell the program nothing. Where they pay with a
 * card, nobody can even see in which field they are.
 */
export const watchSiteWindows = ({ app, powerMonitor, getMainWindow, writing }: Dependencies) => {
  const watched = new WeakSet<SiteWindow>()

  const watch = async (window: SiteWindow) => {
    while (!window.isDestroyed()) {
      // While another page loads, nobody answers.
      const hasFocus = await window.webContents
        .executeJavaScript('document.hasFocus()')
        .catch(() => false)
      const isLeft = powerMonitor.getSystemIdleTime() >= LEFT_AFTER_S
      writing.note(window, hasFocus === true && !isLeft)
      await sleep(POLL_MS, undefined, { ref: false })
    }
    writing.leave(window)
  }
  app.on('browser-window-focus', (_event, focused) => {
    const window = focused as SiteWindow
    if (focused === getMainWindow() || watched.has(window)) return
    watched.add(window)
    void watch(window)
  })
}
