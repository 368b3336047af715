import type { Page } from 'playwright-core'

type Size = { width: number; height: number; deviceScaleFactor?: number }

/** Shows a page as in a window of this size, with letters as much larger as the scale says. Answers what ends that. */
export const resizePage = async (page: Page, { deviceScaleFactor = 1, ...size }: Size) => {
  const session = await page.context().newCDPSession(page)
  const metrics = { ...size, deviceScaleFactor, mobile: false }
  await session.send('Emulation.setDeviceMetricsOverride', metrics)
  return () => session.detach()
}
