import type { Attachment, Message } from '../../shared/records/conversation'
import type { DisplayCalibration } from '../../shared/records/displayCalibration'
import type { Point } from '../platform/desktop'
import type { ScreenshotAttachment } from './captureScreen'
import type { MouseSpace } from './coordinateDiagnostics'
import { roundHalfUp } from './roundHalfUp'

/** What ties the pixels of a screenshot to the display that it shows. */
export type ScreenshotGeometry = {
  /** The image as the model sees it. */
  captureWidth: number
  captureHeight: number
  /** The image as the system captured it. */
  sourceWidth: number
  sourceHeight: number
  /** The display in logical pixels, as is its corner. */
  screenWidth: number
  screenHeight: number
  scaleFactor: number
  boundsX: number
  boundsY: number
  /** The display's corner where the pointer finds it. */
  physicalBoundsX: number
  physicalBoundsY: number
  displayId: string
  screenSpaceKind: string
  screenLabel: string | null
  displayCount: number | null
  captureMethod: string
}

/** Here the display's size and corner are in the units that the pointer moves in. */
export type PointerGeometry = ScreenshotGeometry & {
  mouseSpaceKind: MouseSpace['kind']
  /** As they were before, where the pointer has units of its own. */
  logicalScreenWidth?: number
  logicalScreenHeight?: number
  logicalBoundsX?: number
  logicalBoundsY?: number
}

/** The pointer is sent to x and y, so that it lands on the base. */
export type PointerCommand = Point & {
  captureX: number
  captureY: number
  /** Not rounded. Absent when the screenshot's size is not known. */
  baseX?: number
  baseY?: number
}

/** A pointer sent to c lands on scale * c + offset. */
export type Calibration = Partial<
  Pick<DisplayCalibration, 'scaleX' | 'scaleY' | 'offsetX' | 'offsetY'>
>

/** Attachments of earlier versions lack some of the fields. Without a size there is no geometry. */
export function geometryFromAttachment(attachment: ScreenshotAttachment): ScreenshotGeometry
export function geometryFromAttachment(
  attachment: Partial<ScreenshotAttachment>,
): ScreenshotGeometry | null
export function geometryFromAttachment(
  attachment: Partial<ScreenshotAttachment>,
): ScreenshotGeometry | null {
  const { width, height, boundsX = 0, boundsY = 0 } = attachment
  if (!width || !height) return null
  return {
    captureWidth: width,
    captureHeight: height,
    sourceWidth: attachment.sourceWidth || width,
    sourceHeight: attachment.sourceHeight || height,
    screenWidth: attachment.screenWidth || width,
    screenHeight: attachment.screenHeight || height,
    scaleFactor: attachment.scaleFactor || 1,
    boundsX,
    boundsY,
    physicalBoundsX: attachment.physicalBoundsX ?? boundsX,
    physicalBoundsY: attachment.physicalBoundsY ?? boundsY,
    displayId: attachment.displayId ?? 'primary',
    screenSpaceKind: attachment.screenSpaceKind || 'display-logical',
    screenLabel: attachment.screenLabel || null,
    displayCount: attachment.displayCount ?? null,
    captureMethod: attachment.captureMethod || 'unknown',
  }
}

/** Of the chat's newest screenshot. */
export const findLatestScreenshotGeometry = ({
  messages,
}: {
  messages: Pick<Message, 'attachments'>[]
}) => {
  for (const { attachments } of messages.toReversed()) {
    for (const attachment of attachments) {
      const geometry = isScreenshot(attachment) && geometryFromAttachment(attachment)
      if (geometry) return geometry
    }
  }
  return null
}
const isScreenshot = (
  attachment: Attachment,
): attachment is Attachment & Partial<ScreenshotAttachment> => attachment.type === 'screenshot'

/** One line about a screenshot for the model. */
export const geometryHint = (geometry: ScreenshotGeometry | null) => {
  if (!geometry) return ''
  return [
    `capture ${geometry.captureWidth}x${geometry.captureHeight}`,
    `source ${geometry.sourceWidth}x${geometry.sourceHeight}`,
    `screen ${geometry.screenWidth}x${geometry.screenHeight}`,
    `scaleFactor ${geometry.scaleFactor}`,
    `bounds (${geometry.boundsX},${geometry.boundsY})`,
    geometry.screenLabel || geometry.screenSpaceKind,
  ].join(', ')
}

/** Changes when the display moves, or its size or scale does. */
export const displayKeyFromGeometry = (geometry: ScreenshotGeometry | null) => {
  if (!geometry) return 'default'
  return [
    geometry.screenSpaceKind,
    geometry.displayId,
    geometry.boundsX,
    geometry.boundsY,
    geometry.screenWidth,
    geometry.screenHeight,
    geometry.scaleFactor,
  ].join(':')
}

/** The geometry by which the pointer is sent somewhere. */
export function normalizeGeometryForMouseSpace(
  geometry: ScreenshotGeometry,
  mouseSpace: Pick<MouseSpace, 'kind'> | null,
): PointerGeometry
export function normalizeGeometryForMouseSpace(
  geometry: null,
  mouseSpace: Pick<MouseSpace, 'kind'> | null,
): null
export function normalizeGeometryForMouseSpace(
  geometry: ScreenshotGeometry | null,
  mouseSpace: Pick<MouseSpace, 'kind'> | null,
) {
  if (!geometry) return null
  const mouseSpaceKind = mouseSpace?.kind ?? 'display-logical'
  const display = displayInPointerUnits(geometry, mouseSpaceKind)
  if (!display) return { ...geometry, mouseSpaceKind }
  return {
    ...geometry,
    ...display,
    mouseSpaceKind,
    logicalScreenWidth: geometry.screenWidth,
    logicalScreenHeight: geometry.screenHeight,
    logicalBoundsX: geometry.boundsX,
    logicalBoundsY: geometry.boundsY,
  }
}
const displayInPointerUnits = (geometry: ScreenshotGeometry, kind: MouseSpace['kind']) => {
  const { captureWidth, captureHeight, screenWidth, screenHeight } = geometry
  if (kind === 'source-physical') {
    return {
      screenWidth: geometry.sourceWidth,
      screenHeight: geometry.sourceHeight,
      boundsX: geometry.physicalBoundsX,
      boundsY: geometry.physicalBoundsY,
    }
  }
  if (kind === 'capture-resized') {
    return {
      screenWidth: captureWidth,
      screenHeight: captureHeight,
      boundsX: roundHalfUp((geometry.boundsX * captureWidth) / screenWidth),
      boundsY: roundHalfUp((geometry.boundsY * captureHeight) / screenHeight),
    }
  }
  return null
}

/** Where on the display a pixel of the screenshot lies. Only the pixel itself is rounded. */
export const mapCaptureToBase = (x: number, y: number, geometry: ScreenshotGeometry) => {
  const captureX = roundHalfUp(x)
  const captureY = roundHalfUp(y)
  return {
    x: (captureX / geometry.captureWidth) * geometry.screenWidth + geometry.boundsX,
    y: (captureY / geometry.captureHeight) * geometry.screenHeight + geometry.boundsY,
    captureX,
    captureY,
  }
}

/** The pixel of the screenshot that shows a point, or the nearest one when the point lies outside. */
export const mapScreenToCapture = (
  x: number,
  y: number,
  geometry: ScreenshotGeometry | null,
): Point => {
  if (!hasSizes(geometry)) return { x: roundHalfUp(x), y: roundHalfUp(y) }
  const { captureWidth, captureHeight, screenWidth, screenHeight, boundsX, boundsY } = geometry
  return {
    x: pixelWithin(captureWidth, (x - boundsX) / screenWidth),
    y: pixelWithin(captureHeight, (y - boundsY) / screenHeight),
  }
}
const pixelWithin = (length: number, fraction: number) =>
  Math.min(Math.max(roundHalfUp(fraction * length), 0), length - 1)

/** Where to send the pointer for a pixel of the screenshot. */
export const mapCaptureToScreen = (
  x: number,
  y: number,
  geometry: ScreenshotGeometry | null,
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
export const isShown = (
  { captureX, captureY }: PointerCommand,
  geometry: ScreenshotGeometry | null,
) =>
  !hasSizes(geometry) ||
  (captureX >= 0 &&
    captureY >= 0 &&
    captureX < geometry.captureWidth &&
    captureY < geometry.captureHeight)

const hasSizes = (geometry: ScreenshotGeometry | null): geometry is ScreenshotGeometry =>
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
