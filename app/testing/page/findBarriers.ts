import axe from 'axe-core'
import type { Page } from 'playwright-core'

const RULES = ['wcag2a', 'wcag2aa', 'wcag21a', 'wcag21aa', 'wcag22aa']

/**
 * What keeps some people from using a page as it is now: the rules that it breaks, each with the elements, and the
 * controls that are cut off. The page is tried in the smallest window, in both themes and at each zoom.
 */
export const findBarriers = async (page: Page, { zooms = [1, 2, 3] } = {}) => {
  await page.evaluate(axe.source)
  const session = await page.context().newCDPSession(page)
  const size = await page.evaluate(() => ({
    width: Math.min(innerWidth, 800),
    height: Math.min(innerHeight, 652),
  }))
  const found = new Set<string>()
  // With motion, a theme would come little by little.
  const features = [{ name: 'prefers-reduced-motion', value: 'reduce' }]
  await session.send('Emulation.setEmulatedMedia', { features })
  for (const zoom of zooms) {
    await session.send('Emulation.setDeviceMetricsOverride', {
      width: Math.floor(size.width / zoom),
      height: Math.floor(size.height / zoom),
      deviceScaleFactor: zoom,
      mobile: false,
    })
    // After two changes the page has its own theme again. With the largest letters it has the same colours and names.
    for (const _ of zoom < 3 ? ['other theme', 'its own'] : []) {
      await page.evaluate(() => document.documentElement.classList.toggle('dark'))
      const { violations } = await page.evaluate<axe.AxeResults>(
        `axe.run({ runOnly: ${JSON.stringify(RULES)} })`,
      )
      for (const { id, nodes } of violations) {
        found.add(`${id}: ${nodes.map(({ html }) => html).join()}`)
      }
    }
    for (const html of await page.evaluate(findCutOff)) found.add(`cut off: ${html}`)
  }
  await session.send('Emulation.clearDeviceMetricsOverride')
  await session.send('Emulation.setEmulatedMedia', { features: [] })
  await session.detach()
  return [...found]
}

/**
 * Finds controls and errors that nobody can reach, hints and lines that nobody can read whole, and text that scrolls
 * sideways, as only code and tables may. It runs in the page.
 */
const findCutOff = () => {
  const isCutOff = (control: Element) => {
    const { left, right, top, bottom } = control.getBoundingClientRect()
    let canScroll = false
    for (let place = control.parentElement; place; place = place.parentElement) {
      const { overflowX, overflowY } = getComputedStyle(place)
      const box = place.getBoundingClientRect()
      if (overflowX !== 'visible' && (left < box.left - 1 || right > box.right + 1)) return true
      canScroll ||= overflowY === 'auto'
      const isOutside = top < box.top - 1 || bottom > box.bottom + 1
      if (!canScroll && overflowY !== 'visible' && isOutside) return true
    }
    return false
  }
  const scrollsSideways = (place: Element) =>
    place.scrollWidth > place.clientWidth && getComputedStyle(place).overflowX === 'auto'
  /** A line of a fixed height lets further ones hang out, which its surroundings may cut off. */
  const hangsOut = ({ scrollHeight, clientHeight }: Element) => scrollHeight > clientHeight + 1
  /** What is cut off at the end of its line has to stand whole in a tooltip. */
  const hidesEnd = (line: Element) =>
    line.scrollWidth > line.clientWidth && line.closest('[title]') === null
  /** Of a name beside too many controls, each line would have a letter or two. */
  const isSqueezed = (lines: Element) => lines.clientWidth < 60
  const context = document.createElement('canvas').getContext('2d')
  /** Where a field has no room for what it says while it is empty, its tooltip has to say that. */
  const hidesHint = (field: Element) => {
    const { placeholder, title, value, clientWidth } = field as HTMLInputElement
    const { font, paddingLeft, paddingRight } = getComputedStyle(field)
    if (!context || value || title === placeholder) return false
    context.font = font
    const room = clientWidth - Number.parseFloat(paddingLeft) - Number.parseFloat(paddingRight)
    return context.measureText(placeholder).width > room
  }
  const find = (selector: string, isWrong: (element: Element) => boolean) =>
    [...document.querySelectorAll(selector)]
      .filter((element) => element.checkVisibility() && isWrong(element))
      .map((element) => (element.cloneNode() as Element).outerHTML)

  return [
    ...find('button, input, select, textarea, [role="alert"]', isCutOff),
    ...find('[role="status"]:not(.only-read)', hangsOut),
    ...find('.truncate', hidesEnd),
    ...find('.lines', isSqueezed),
    ...find('input[placeholder]', hidesHint),
    ...find(':not(pre, .wide, textarea)', scrollsSideways),
  ]
}
