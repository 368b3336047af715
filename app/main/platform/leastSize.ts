import type { WindowOptions } from './browserWindows'
import type { Display } from './desktop'

/** What a window manager draws above a window, in pixels of a page. */
const TITLE_BAR_PX = 40

/**
 * The least size of a window, in the units of its display. It has to fit there, or the window's lower end could never
 * be seen.
 */
export const leastSizeOn = (
  { workArea }: Pick<Display, 'workArea'>,
  { minWidth, minHeight }: Pick<WindowOptions, 'minWidth' | 'minHeight'>,
  scale = 1,
) => ({
  minWidth: Math.min(minWidth * scale, workArea.width),
  minHeight: Math.min(minHeight * scale, workArea.height - TITLE_BAR_PX * scale),
})
