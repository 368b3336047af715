import type { Locator } from 'playwright-core'
import type { VirtualDesktop } from '../desktop/startVirtualDesktop'
import { actUntil, waitUntil } from '../waitUntil'
import { takesPresses } from './takesPresses'

/**
 * Presses Tab until an element has the keyboard and can be pressed. A busy page hears keys late, and must not get one too
 * many.
 */
export const reachWithTab = async ({ press }: VirtualDesktop, wanted: Locator) => {
  await waitUntil(`Tab reaches ${wanted}`, async () => {
    const last = await wanted.page().evaluateHandle(() => document.activeElement)
    await actUntil(
      'Tab goes on',
      () => press('Tab'),
      () => last.evaluate((element) => element !== document.activeElement),
    )
    return wanted.evaluate((element) => element === document.activeElement)
  })
  // The page may have drawn it anew meanwhile.
  await takesPresses(wanted.page())
}
