import type { Page } from 'playwright-core'
import { MOMENT_MS } from '../../shared/moment'
import { takesPresses } from './takesPresses'

/** Lets a moment of the page last until all of this is done, and a longer one, too: a busy computer presses late. */
export const inOneMoment = async (
  page: Page,
  act: () => Promise<unknown>,
  longerMs = MOMENT_MS,
) => {
  await page.evaluate(
    (moments) => {
      const { setTimeout } = globalThis
      const held: (() => void)[] = []
      const hold = (end: () => void, ms?: number) => {
        const isHeld = ms !== undefined && moments.includes(ms)
        if (isHeld) held.push(end)
        return setTimeout(isHeld ? () => {} : end, ms)
      }
      const letPass = () => {
        Object.assign(globalThis, { setTimeout })
        for (const end of held) end()
      }
      Object.assign(globalThis, { setTimeout: hold, letPass })
    },
    [MOMENT_MS, longerMs],
  )
  await act()
  await page.evaluate('letPass()')
  await takesPresses(page)
}
