import type { Display, Point, Rectangle } from '../../platform/desktop'

/** The overlay's lengths on a screen, of whose pixels each pixel of a page takes as many as the scale says. */
export const overlayLengths = (scale: number) => ({
  /** The length of a pixel of the page. */
  pixel: scale,
  width: Math.round(300 * scale),
  minHeight: Math.round(40 * scale),
  maxHeight: Math.round(440 * scale),
  /** Between a window that nobody has placed and the corner of its display. */
  inset: Math.round(16 * scale),
  /** This much of the title bar must be on a display, so that the window can be dragged. */
  grip: { width: 40 * scale, height: 20 * scale },
})
type OverlayLengths = ReturnType<typeof overlayLengths>

/** Leaves the window where it is if it can be dragged from there. Otherwise puts it into the corner of the display. */
export const placeOverlay = (
  place: Point | null,
  { workArea }: Pick<Display, 'workArea'>,
  { width, inset, grip }: OverlayLengths,
) => {
  const right = workArea.x + workArea.width
  const bottom = workArea.y + workArea.height
  const isThere =
    place &&
    place.x >= workArea.x &&
    place.y >= workArea.y &&
    place.x + grip.width <= right &&
    place.y + grip.height <= bottom
  if (isThere) return { ...place, moved: false }
  return { x: right - width - inset, y: workArea.y + inset, moved: true }
}

/** The same place, or one from which the window reaches no further than its display: Stop is at its right end. */
export const showWhole = (
  { x, y }: Point,
  { workArea }: Pick<Display, 'workArea'>,
  { width }: OverlayLengths,
): Point => ({ x: Math.max(workArea.x, Math.min(x, workArea.x + workArea.width - width)), y })

/** The window is as high as the content of its page, within limits. Near the end of the display it grows upwards. */
export const fitOverlay = (
  { x, y }: Point,
  contentHeight: number,
  { workArea }: Pick<Display, 'workArea'>,
  { pixel, width, minHeight, maxHeight }: OverlayLengths,
): Rectangle => {
  const height = Math.round(Math.min(maxHeight, Math.max(minHeight, contentHeight * pixel)))
  const overflow = Math.max(0, y + height - (workArea.y + workArea.height))
  return { x, y: overflow > 0 ? Math.max(workArea.y, y - overflow) : y, width, height }
}
