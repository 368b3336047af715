import type { Page } from 'playwright-core'
import { WRITING_MS } from '../../renderer/keyboard/whoHasIt'
import { MOMENT_MS } from '../../shared/moment'
import { takesPresses } from './takesPresses'

/** For how long the page goes by what has just come, or was just written. */
const MOMENTS = [MOMENT_MS, WRITING_MS]

/** Lets no moment of the page end until all of this is done: a busy computer presses late. */
export const inOneMoment = async (page: Page, act: () => Promise<unknown>) => {
  await page.evaluate((moments) => {
    const { setTimeout } = globalThis
    const held: (() => void)[] = []
    const hold = (end: () => void, ms = 0) => {
      const isHeld = moments.includes(ms)
      if (isHeld) held.push(end)
      return setTimeout(isHeld ? () => {} : end, ms)
    }
    const letPass = () => {
      Object.assign(globalThis, { setTimeout })
      for (const end of held) end()
    }
    Object.assign(globalThis, { setTimeout: hold, letPass })
  }, MOMENTS)
  await act()
  await page.evaluate('letPass()')
  await takesPresses(page)
}
