import type { Locator } from 'playwright-core'
import type { VirtualDesktop } from '../desktop/virtualDesktop'
import { actUntil, waitUntil } from '../waitUntil'

/** As whoever uses no mouse. A page that is busy hears of each key only later, and must not get one too many. */
export const reachWithTab = ({ ask }: VirtualDesktop, wanted: Locator) =>
  waitUntil(`Tab reaches ${wanted}`, async () => {
    const last = await wanted.page().evaluateHandle(() => document.activeElement)
    await actUntil(
      'Tab goes on',
      () => ask('xdotool', 'key', 'Tab'),
      () => last.evaluate((element) => element !== document.activeElement),
    )
    return wanted.evaluate((element) => element === document.activeElement)
  })
