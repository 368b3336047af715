import type { Page } from 'playwright-core'
import { expect } from 'vitest'

/** Waits until all that has come by itself can be answered by key. A click of the tests waits by itself. */
export const takesPresses = (page: Page) =>
  expect.poll(() => page.locator('[data-deaf]').count()).toBe(0)
