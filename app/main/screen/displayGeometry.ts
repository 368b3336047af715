import type { Display, Point, Rectangle, Screen, Size } from '../platform/desktop'
import { roundHalfUp } from './roundHalfUp'

/** How far two sizes or edges may be apart and still count as the same. */
export const SIZE_TOLERANCE_PX = 2

/** The display that an image shows. */
export type CaptureSpace = {
  displayId: string
  screenSpaceKind: string
  screenLabel: string
  /** The display's corner, in logical pixels as is its size. */
  boundsX: number
  boundsY: number
  /** The corner where the pointer finds it, which is not the logical one times the scale factor. */
  physicalBoundsX: number
  physicalBoundsY: number
  screenWidth: number
  screenHeight: number
  scaleFactor: number
  displayCount: number
}

type WindowBounds = Point & Partial<Size>
type WorkDisplayOptions = {
  overlayBounds?: WindowBounds | null
  mainBounds?: WindowBounds | null
  getDisplayMatching: (rectangle: Rectangle) => Display | null | undefined
  primary: Display
}

/** The one display that the agent sees and acts on. The user chooses it by moving the overlay there. */
export const workDisplay = ({
  overlayBounds,
  mainBounds,
  getDisplayMatching,
  primary,
}: WorkDisplayOptions) => {
  for (const bounds of [overlayBounds, mainBounds]) {
    if (!bounds || !Number.isFinite(bounds.x) || !Number.isFinite(bounds.y)) continue
    // A window of unknown size is where its corner is.
    const display = getDisplayMatching({ width: 1, height: 1, ...bounds })
    if (display) return display
  }
  return primary
}

type CaptureSpaceOptions = {
  display?: (Partial<Omit<Display, 'bounds'>> & { bounds?: Partial<Rectangle> }) | null
  physicalBounds?: Point | null
  displayCount?: number
  isPrimary?: boolean
  sourceSize: Size
}

/** Fails for an image of another display, on which every click would land beside its target. */
export const captureSpaceForDisplay = ({
  display,
  physicalBounds,
  displayCount,
  isPrimary,
  sourceSize,
}: CaptureSpaceOptions): CaptureSpace => {
  const { id = 'primary', bounds = {} } = display ?? {}
  const { x = 0, y = 0, width, height } = bounds
  if (!width || !height) throw new Error('captureSpaceForDisplay needs a display with bounds.')

  const scaleFactor = display?.scaleFactor || 1
  const logical = { width, height }
  const physical = { width: width * scaleFactor, height: height * scaleFactor }
  if (!isSameSize(sourceSize, logical) && !isSameSize(sourceSize, physical)) {
    const expected = `logical ${sizeText(logical)} nor physical ${sizeText(physical)}`
    throw new Error(
      `Captured image ${sizeText(sourceSize)} matches neither display ${id}'s ${expected}.`,
    )
  }
  return {
    displayId: String(id),
    screenSpaceKind: 'display-logical',
    screenLabel: `display:${id}${isPrimary ? ':primary' : ''}`,
    boundsX: x,
    boundsY: y,
    physicalBoundsX: physicalBounds?.x ?? x,
    physicalBoundsY: physicalBounds?.y ?? y,
    screenWidth: width,
    screenHeight: height,
    scaleFactor,
    displayCount: displayCount || 1,
  }
}

/** Where the pointer finds a rectangle of logical pixels. */
export const physicalRect = (screen: Pick<Screen, 'dipToScreenRect'>, rectangle: Rectangle) =>
  screen.dipToScreenRect?.(null, rectangle) ?? { ...rectangle }

export const physicalPoint = (screen: Pick<Screen, 'dipToScreenPoint'>, point: Point) =>
  screen.dipToScreenPoint?.(point) ?? { ...point }

export const isSameSize = (a: Size, b: Size) =>
  approxEqual(a.width, b.width) && approxEqual(a.height, b.height)

/** False for what is not a finite number. */
export const approxEqual = (a: number, b: number, tolerance = SIZE_TOLERANCE_PX) =>
  Number.isFinite(a) && Number.isFinite(b) && Math.abs(a - b) <= tolerance

const sizeText = ({ width, height }: Size) => `${roundHalfUp(width)}x${roundHalfUp(height)}`
