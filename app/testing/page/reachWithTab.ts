import type { Locator } from 'playwright-core'
import type { VirtualDesktop } from '../desktop/startVirtualDesktop'
import { actUntil, waitUntil } from '../waitUntil'

/** Presses Tab until an element has the keyboard. A busy page hears keys late, and must not get one too many. */
export const reachWithTab = ({ press }: VirtualDesktop, wanted: Locator) =>
  waitUntil(`Tab reaches ${wanted}`, async () => {
    const last = await wanted.page().evaluateHandle(() => document.activeElement)
    await actUntil(
      'Tab goes on',
      () => press('Tab'),
      () => last.evaluate((element) => element !== document.activeElement),
    )
    return wanted.evaluate((element) => element === document.activeElement)
  })
