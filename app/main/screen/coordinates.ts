import type { DisplayCalibration } from '../../shared/records/displayCalibration'
import type { Point } from '../platform/desktop'
import { clamp } from './clamp'
import type { MouseSpace } from './coordinateDiagnostics'
import { roundHalfUp } from './roundHalfUp'
import { completeGeometry, type GivenGeometry, type ScreenshotGeometry } from './screenshotGeometry'

/** What a geometry has as well once its display's size and corner are in the units that the pointer moves in. */
type PointerUnits = {
  mouseSpaceKind: MouseSpace['kind']
  /** The logical size and corner, where the pointer has units of its own. */
  logicalScreenWidth?: number
  logicalScreenHeight?: number
  logicalBoundsX?: number
  logicalBoundsY?: number
}

/** The pointer is sent to x and y, so that it lands on the base. */
export type PointerCommand = Point & {
  captureX: number
  captureY: number
  /** The base is not rounded, and absent when the screenshot's size is not known. */
  baseX?: number
  baseY?: number
}

/** A pointer sent to c lands on scale * c + offset. */
export type Calibration = Partial<
  Pick<DisplayCalibration, 'scaleX' | 'scaleY' | 'offsetX' | 'offsetY'>
>

/** The geometry by which the pointer is sent somewhere. */
export function normalizeGeometryForMouseSpace<Geometry extends GivenGeometry>(
  geometry: Geometry,
  mouseSpace: Partial<Pick<MouseSpace, 'kind'>> | null,
): Geometry & PointerUnits
export function normalizeGeometryForMouseSpace(
  geometry: null,
  mouseSpace: Partial<Pick<MouseSpace, 'kind'>> | null,
): null
export function normalizeGeometryForMouseSpace(
  geometry: GivenGeometry | null,
  mouseSpace: Partial<Pick<MouseSpace, 'kind'>> | null,
) {
  if (!geometry) return null
  const mouseSpaceKind = mouseSpace?.kind ?? 'display-logical'
  const display = displayInPointerUnits(completeGeometry(geometry), mouseSpaceKind)
  if (!display) return { ...geometry, mouseSpaceKind }
  const { screenSpaceKind = mouseSpaceKind, screenLabel = null, displayCount = null } = geometry
  return { ...geometry, ...display, screenSpaceKind, screenLabel, displayCount, mouseSpaceKind }
}
const displayInPointerUnits = (geometry: ScreenshotGeometry, kind: MouseSpace['kind']) => {
  const { captureWidth, captureHeight, screenWidth, screenHeight, boundsX, boundsY } = geometry
  const logical = {
    logicalScreenWidth: screenWidth,
    logicalScreenHeight: screenHeight,
    logicalBoundsX: boundsX,
    logicalBoundsY: boundsY,
  }
  if (kind === 'source-physical') {
    return {
      ...logical,
      screenWidth: geometry.sourceWidth,
      screenHeight: geometry.sourceHeight,
      boundsX: geometry.physicalBoundsX,
      boundsY: geometry.physicalBoundsY,
    }
  }
  if (kind === 'capture-resized') {
    return {
      ...logical,
      screenWidth: captureWidth,
      screenHeight: captureHeight,
      boundsX: roundHalfUp((boundsX * captureWidth) / screenWidth),
      boundsY: roundHalfUp((boundsY * captureHeight) / screenHeight),
    }
  }
  return null
}

/** Where on the display a pixel of the screenshot lies. Only the pixel itself is rounded. */
export const mapCaptureToBase = (x: number, y: number, geometry: GivenGeometry) => {
  const { captureWidth, captureHeight, screenWidth, screenHeight, boundsX, boundsY } =
    completeGeometry(geometry)
  const captureX = roundHalfUp(x)
  const captureY = roundHalfUp(y)
  return {
    x: (captureX / captureWidth) * screenWidth + boundsX,
    y: (captureY / captureHeight) * screenHeight + boundsY,
    captureX,
    captureY,
  }
}

/** The pixel of the screenshot that shows a point, or the nearest one when the point lies outside. */
export const mapScreenToCapture = (x: number, y: number, geometry: GivenGeometry | null): Point => {
  if (!hasSizes(geometry)) return { x: roundHalfUp(x), y: roundHalfUp(y) }
  const { captureWidth, captureHeight, screenWidth, screenHeight, boundsX, boundsY } =
    completeGeometry(geometry)
  return {
    x: pixelWithin(captureWidth, (x - boundsX) / screenWidth),
    y: pixelWithin(captureHeight, (y - boundsY) / screenHeight),
  }
}
const pixelWithin = (length: number, fraction: number) =>
  clamp(roundHalfUp(fraction * length), 0, length - 1)

/** Where to send the pointer for a pixel of the screenshot. */
export const mapCaptureToScreen = (
  x: number,
  y: number,
  geometry: GivenGeometry | null,
  calibration?: Calibration | null,
): PointerCommand => {
  if (!hasSizes(geometry)) {
    const captureX = roundHalfUp(x)
    const captureY = roundHalfUp(y)
    return { x: captureX, y: captureY, captureX, captureY }
  }
  const { captureX, captureY, ...base } = mapCaptureToBase(x, y, geometry)
  return { ...commandForPoint(base, calibration), captureX, captureY, baseX: base.x, baseY: base.y }
}
/** Whether the screenshot has the pixel that a command was made for. */
export const isShown = ({ captureX, captureY }: PointerCommand, geometry: GivenGeometry | null) =>
  !hasSizes(geometry) ||
  (captureX >= 0 &&
    captureY >= 0 &&
    captureX < geometry.captureWidth &&
    captureY < geometry.captureHeight)

const hasSizes = (geometry: GivenGeometry | null): geometry is GivenGeometry =>
  Boolean(
    geometry?.captureWidth &&
      geometry.captureHeight &&
      geometry.screenWidth &&
      geometry.screenHeight,
  )

/** Where to send the pointer so that it lands on a point of the display. */
export const commandForPoint = (point: Point, calibration?: Calibration | null): Point => {
  const { scaleX, scaleY, offsetX, offsetY } = calibration ?? {}
  return {
    x: commandOnAxis(point.x, scaleX, offsetX),
    y: commandOnAxis(point.y, scaleY, offsetY),
  }
}
const commandOnAxis = (intended: number, scale = 1, offset = 0) => {
  const command = (intended - offset) / scale
  // A pointer that did not move while it was measured has a scale of 0, which tells nothing.
  const isUsable = Number.isFinite(scale) && Number.isFinite(command)
  return roundHalfUp(isUsable ? command : intended)
}
