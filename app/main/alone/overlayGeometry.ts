import type { Display, Point, Rectangle } from '../platform/desktop'
import { fitOverlay, overlayLengths, placeOverlay } from '../shell/overlayWindow/overlayGeometry'

/** Leaves the small window where it is if it can be dragged from there. Otherwise puts it into the display's corner. */
export const placeOnDisplay = (
  place: Point | null,
  display: Pick<Display, 'workArea'>,
  width: number,
  inset: number,
) => placeOverlay(place, display, { ...overlayLengths(1), width, inset })

/** Where the small window is once it is as high as its content wants. */
export const fitBounds = (
  place: Point,
  contentHeight: number,
  width: number,
  workArea: Rectangle,
  minHeight: number,
  maxHeight: number,
) => {
  const lengths = { ...overlayLengths(1), width, minHeight, maxHeight }
  return fitOverlay(place, contentHeight, { workArea }, lengths)
}
