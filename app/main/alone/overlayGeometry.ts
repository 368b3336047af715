import type { Display, Point, Rectangle } from '../platform/desktop'
import * as geometry from '../shell/overlayWindow/overlayGeometry'

/** Where the small window is if it can be dragged from there, or else in the corner of the display. */
export const placeOnDisplay = (
  place: Point | null,
  display: Pick<Display, 'workArea'>,
  width: number,
  inset: number,
) => geometry.placeOnDisplay(place, display, { ...geometry.overlayLengths(1), width, inset })

/** Where the small window is once it is as high as its content wants. */
export const fitBounds = (
  place: Point,
  contentHeight: number,
  width: number,
  workArea: Rectangle,
  minHeight: number,
  maxHeight: number,
) => {
  const lengths = { ...geometry.overlayLengths(1), width, minHeight, maxHeight }
  return geometry.fitBounds(place, contentHeight, { workArea }, lengths)
}
