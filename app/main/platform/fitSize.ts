import type { Display, Rectangle } from './desktop'

type Size = Pick<Rectangle, 'width' | 'height'>

/** What a window manager draws above a window, in pixels of a page. */
const TITLE_BAR_PX = 40

/**
 * The size of a page as its window can have it, in the units of its display. It has to fit there, or the window's lower
 * end could never be seen: not every window manager sees to that.
 */
export const fitSize = (
  { workArea }: Pick<Display, 'workArea'>,
  { width, height }: Size,
  scale = 1,
): Size => ({
  width: Math.min(width * scale, workArea.width),
  height: Math.min(height * scale, workArea.height - TITLE_BAR_PX * scale),
})
