import type { Display, Point, Rectangle } from '../../platform/desktop'

/** The width never changes. The window is at most so high, and at first. */
const SIZE = { width: 300, height: 440 }
/** This much shows the title bar. */
const MIN_HEIGHT = 40
/** Between a window that nobody has placed and the corner of its display. */
const EDGE_INSET = 16
/** This much of the title bar must be on a display, so that the window can be dragged. */
const GRIP = { width: 40, height: 20 }

/** The overlay's lengths, for a screen on which a pixel of a page takes as many as the scale says. */
export const overlayLengths = (scale: number) => ({
  /** The length of a pixel of the page. */
  pixel: scale,
  width: Math.round(SIZE.width * scale),
  minHeight: Math.round(MIN_HEIGHT * scale),
  maxHeight: Math.round(SIZE.height * scale),
  inset: Math.round(EDGE_INSET * scale),
  grip: { width: GRIP.width * scale, height: GRIP.height * scale },
})

/** Where the window is if it can be dragged from there, or else in the corner of the display. */
export const placeOnDisplay = (
  place: Point | null,
  { workArea }: Pick<Display, 'workArea'>,
  width: number,
  inset: number,
  grip = GRIP,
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

/** The window is as high as the content of its page, within limits. Near the end of the display it grows upwards. */
export const fitBounds = (
  { x, y }: Point,
  contentHeight: number,
  width: number,
  workArea: Rectangle,
  minHeight: number,
  maxHeight: number,
): Rectangle => {
  const height = Math.round(Math.min(maxHeight, Math.max(minHeight, contentHeight)))
  const overflow = Math.max(0, y + height - (workArea.y + workArea.height))
  return { x, y: overflow > 0 ? Math.max(workArea.y, y - overflow) : y, width, height }
}
