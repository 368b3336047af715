/** Asks a browser that has ended for another window, which then waits in a process of its own. */
import { startBrowser } from '../../main/platform/linux/chromium/browser'

const browser = startBrowser(['--ozone-platform=headless'])
await browser.openWindow().page
browser.end()
await browser.ended
browser.openWindow()
