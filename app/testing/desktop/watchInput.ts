import type { Page } from 'playwright-core'

/**
 * Tells when the newest click or key of a page was posted, however late a busy machine delivers it. Both times are the
 * page's own, in milliseconds.
 */
export const watchInput = async (page: Page) => {
  await page.evaluate(`globalThis.lastInput = 0
    for (const name of ['pointerdown', 'keydown']) {
      addEventListener(name, ({ timeStamp }) => { lastInput = timeStamp }, true)
    }`)
  return {
    now: () => page.evaluate<number>('performance.now()'),
    last: () => page.evaluate<number>('lastInput'),
  }
}
