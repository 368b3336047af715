import type { Point, Size } from '../platform/desktop'
import { isSameSize } from './displayGeometry'
import { roundHalfUp } from './roundHalfUp'
import { completeGeometry, type GivenGeometry } from './screenshotGeometry'

/** The units that the pointer moves in. The input library does not tell them. */
export type MouseSpace = {
  kind: 'display-logical' | 'source-physical' | 'capture-resized' | 'unknown'
  /** "low" when no size matched, "none" when there was none to compare. */
  confidence: 'high' | 'low' | 'none'
  reason: string
}

type Known = {
  geometry?: GivenGeometry | null
  /** What the input library reports, always of the primary display. */
  robotScreenSize?: Size | null
  /** When it is left out, the screenshot must be of the primary display. */
  primary?: { logical: Size; physical: Size } | null
  platform?: string
}

/** Tells the pointer's units by the size that the primary display has in them. */
export const classifyMouseSpace = ({
  geometry,
  robotScreenSize,
  primary,
  platform = process.platform,
}: Known): MouseSpace => {
  if (!geometry || !robotScreenSize?.width || !robotScreenSize.height) {
    return unknown('none', 'Missing geometry or robot screen size.')
  }
  const { capture, source, screen } = sizesOf(geometry)
  const isLogical = isSameSize(robotScreenSize, primary?.logical ?? screen)
  const isPhysical = isSameSize(robotScreenSize, primary?.physical ?? source)

  // An unscaled primary display has one size in both units, but on another display they differ.
  if (isLogical && isPhysical && platform === 'win32' && hasPhysicalPlace(geometry)) {
    const reason = "robot screen size matches both of the primary display's sizes on Windows"
    return matched('source-physical', reason)
  }
  if (isLogical) {
    const reason = "robot screen size matches the primary display's logical size"
    return matched('display-logical', reason)
  }
  if (isPhysical) {
    const reason = "robot screen size matches the primary display's physical size"
    return matched('source-physical', reason)
  }
  if (isSameSize(robotScreenSize, capture)) {
    return matched('capture-resized', 'robot screen size matches resized capture size')
  }
  return unknown(
    'low',
    'robot screen size does not closely match logical display, source capture, or resized capture dimensions.',
  )
}

const matched = (kind: MouseSpace['kind'], reason: string): MouseSpace => ({
  kind,
  confidence: 'high',
  reason,
})
const unknown = (confidence: MouseSpace['confidence'], reason: string): MouseSpace => ({
  kind: 'unknown',
  confidence,
  reason,
})

/** Whether the display's size or corner is another one in physical pixels than in logical ones. */
const hasPhysicalPlace = (geometry: GivenGeometry) => {
  const { source, screen } = sizesOf(geometry)
  const { boundsX, boundsY, physicalBoundsX, physicalBoundsY } = completeGeometry(geometry)
  return !isSameSize(source, screen) || physicalBoundsX !== boundsX || physicalBoundsY !== boundsY
}

type CoordinateDiagnostics = ReturnType<typeof buildCoordinateDiagnostics>

/** All sizes, ratios and positions of a screenshot side by side, for the log. */
export const buildCoordinateDiagnostics = ({
  geometry,
  robotScreenSize,
  mousePos,
  platform = process.platform,
  primary,
}: Known & { mousePos?: Point | null }) => {
  const seen = {
    platform,
    geometry: geometry ? describeGeometry(geometry) : null,
    primary: primary
      ? `${sizeText(primary.logical)} logical, ${sizeText(primary.physical)} physical`
      : null,
    robotScreen: robotScreenSize ? sizeText(robotScreenSize) : null,
    mousePos: mousePos ? pointText(mousePos.x, mousePos.y) : null,
  }
  if (!geometry) return { ...seen, mouseSpace: unknown('none', 'No geometry.') }
  return {
    ...seen,
    ratios: ratiosOf(geometry, robotScreenSize),
    mouseSpace: classifyMouseSpace({ geometry, robotScreenSize, primary, platform }),
  }
}

const describeGeometry = (given: GivenGeometry) => {
  const geometry = completeGeometry(given)
  const { capture, source, screen } = sizesOf(geometry)
  return {
    capture: sizeText(capture),
    source: sizeText(source),
    displayLogical: sizeText(screen),
    screenSpaceKind: geometry.screenSpaceKind,
    screenLabel: geometry.screenLabel,
    scaleFactor: geometry.scaleFactor,
    bounds: pointText(geometry.boundsX, geometry.boundsY),
    physicalBounds: pointText(geometry.physicalBoundsX, geometry.physicalBoundsY),
    displayCount: geometry.displayCount,
    captureMethod: geometry.captureMethod,
  }
}

/** The display as the screenshot has it, and as it is in the pointer's units, for the log. */
export const describeMouseGeometry = (
  shown: GivenGeometry,
  effective: GivenGeometry & { mouseSpaceKind: MouseSpace['kind'] },
) => {
  const { capture, source, screen } = sizesOf(shown)
  const { boundsX, boundsY } = completeGeometry(effective)
  return {
    mouseSpaceKind: effective.mouseSpaceKind,
    capture: sizeText(capture),
    source: sizeText(source),
    logicalDisplay: sizeText(screen),
    effectiveMouseScreen: sizeText(sizesOf(effective).screen),
    effectiveBounds: pointText(boundsX, boundsY),
  }
}

const ratiosOf = (geometry: GivenGeometry, robot?: Size | null) => {
  const { capture, source, screen } = sizesOf(geometry)
  return {
    sourceToDisplayX: ratio(source.width, screen.width),
    sourceToDisplayY: ratio(source.height, screen.height),
    captureToDisplayX: ratio(capture.width, screen.width),
    captureToDisplayY: ratio(capture.height, screen.height),
    robotToDisplayX: ratio(robot?.width, screen.width),
    robotToDisplayY: ratio(robot?.height, screen.height),
    robotToSourceX: ratio(robot?.width, source.width),
    robotToSourceY: ratio(robot?.height, source.height),
  }
}

/** Null for what cannot be divided. */
export const ratio = (a = Number.NaN, b = Number.NaN, digits = 4) => {
  const unit = 10 ** digits
  return Number.isFinite(a) && Number.isFinite(b) && b !== 0
    ? roundHalfUp((a / b) * unit) / unit
    : null
}

/** The diagnostics as one line for a person. */
export const formatCoordinateDiagnostics = ({
  platform,
  geometry,
  robotScreen,
  mouseSpace,
}: CoordinateDiagnostics) => {
  if (!geometry) return 'Coordinate spaces: unavailable.'
  const pieces = [
    `platform=${platform}`,
    `capture=${geometry.capture}`,
    `source=${geometry.source}`,
    `displayLogical=${geometry.displayLogical}`,
    `screenSpace=${geometry.screenLabel || geometry.screenSpaceKind}`,
    `scale=${geometry.scaleFactor}`,
    `robot=${robotScreen ?? 'unknown'}`,
    `mouseSpace=${mouseSpace.kind}`,
    mouseSpace.reason,
  ]
  return `Coordinate spaces: ${pieces.join('; ')}`
}

const sizesOf = (geometry: GivenGeometry) => ({
  capture: { width: geometry.captureWidth, height: geometry.captureHeight },
  source: { width: geometry.sourceWidth, height: geometry.sourceHeight },
  screen: { width: geometry.screenWidth, height: geometry.screenHeight },
})
const sizeText = ({ width, height }: Size) => `${width}x${height}`
const pointText = (x: number, y: number) => `(${x},${y})`
