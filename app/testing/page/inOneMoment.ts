import type { Page } from 'playwright-core'
import { MOMENT_MS } from '../../shared/moment'
import { takesPresses } from './takesPresses'

/** Lets a moment of the page last until all of this is done: a busy computer presses late. */
export const inOneMoment = async (
  page: Page,
  act: () => Promise<unknown>,
  momentMs = MOMENT_MS,
) => {
  await page.evaluate((moment) => {
    const { setTimeout } = globalThis
    const held: (() => void)[] = []
    const hold = (end: () => void, ms?: number) => {
      if (ms === moment) held.push(end)
      return setTimeout(ms === moment ? () => {} : end, ms)
    }
    const letPass = () => {
      Object.assign(globalThis, { setTimeout })
      for (const end of held) end()
    }
    Object.assign(globalThis, { setTimeout: hold, letPass })
  }, momentMs)
  await act()
  await page.evaluate('letPass()')
  await takesPresses(page)
}
