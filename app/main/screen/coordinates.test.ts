import { describe, expect, test } from 'vitest'
import { buildCoordinateDiagnostics } from './coordinateDiagnostics'
import {
  commandForPoint,
  mapCaptureToBase,
  mapCaptureToScreen,
  mapScreenToCapture,
  normalizeGeometryForMouseSpace,
} from './coordinates'
import { roundHalfUp } from './roundHalfUp'
import {
  displayKeyFromGeometry,
  geometryFromAttachment,
  type ScreenshotAttachment,
} from './screenshotGeometry'

const geometryOf = (attachment: Partial<ScreenshotAttachment>) => {
  const geometry = geometryFromAttachment(attachment)
  if (!geometry) throw new Error('The attachment has no size.')
  return geometry
}
const resized = geometryOf({
  width: 1600,
  height: 1041,
  sourceWidth: 2940,
  sourceHeight: 1912,
  screenWidth: 1470,
  screenHeight: 956,
  scaleFactor: 2,
})
const scaledWindows = geometryOf({
  width: 1600,
  height: 900,
  sourceWidth: 1920,
  sourceHeight: 1080,
  screenWidth: 1536,
  screenHeight: 864,
  scaleFactor: 1.25,
})
const secondOnWindows = geometryOf({
  width: 1920,
  height: 1080,
  displayId: '2',
  boundsX: 1536,
  boundsY: 0,
  physicalBoundsX: 1920,
  physicalBoundsY: 0,
})

describe("the pointer's space", () => {
  test.each([
    { kind: 'source-physical' as const, x: 1920, key: 'display-logical:2:1920:0:1920:1080:1' },
    { kind: 'display-logical' as const, x: 1536, key: 'display-logical:2:1536:0:1920:1080:1' },
    { kind: 'unknown' as const, x: 1536, key: 'display-logical:2:1536:0:1920:1080:1' },
  ])('$kind on a second display', ({ kind, x, key }) => {
    const geometry = normalizeGeometryForMouseSpace(secondOnWindows, { kind })
    expect(geometry).toMatchObject({ mouseSpaceKind: kind, physicalBoundsX: 1920 })
    expect(displayKeyFromGeometry(geometry)).toBe(key)
    expect(mapCaptureToScreen(0, 0, geometry)).toMatchObject({ x, y: 0 })
  })

  test('keeps the logical place beside a rewritten one', () => {
    const placed = { ...scaledWindows, boundsX: -1536, boundsY: 96 }
    expect(normalizeGeometryForMouseSpace(placed, { kind: 'capture-resized' })).toEqual({
      ...placed,
      mouseSpaceKind: 'capture-resized',
      screenWidth: 1600,
      screenHeight: 900,
      boundsX: -1600,
      boundsY: 100,
      logicalScreenWidth: 1536,
      logicalScreenHeight: 864,
      logicalBoundsX: -1536,
      logicalBoundsY: 96,
    })
  })

  test('is complete for a primary display of which only the sizes are told', () => {
    const sizes = {
      captureWidth: 1600,
      captureHeight: 900,
      sourceWidth: 1920,
      sourceHeight: 1080,
      screenWidth: 1536,
      screenHeight: 864,
    }
    const physical = normalizeGeometryForMouseSpace(sizes, { kind: 'source-physical' })
    expect(mapCaptureToScreen(800, 450, physical)).toMatchObject({ x: 960, y: 540 })
    expect(mapScreenToCapture(768, 432, sizes)).toEqual({ x: 800, y: 450 })
    expect(displayKeyFromGeometry(sizes)).toBe('display-logical:primary:0:0:1536:864:1')
    const { geometry } = buildCoordinateDiagnostics({ geometry: { ...sizes, boundsX: 1536 } })
    expect(geometry).toMatchObject({ scaleFactor: 1, physicalBounds: '(1536,0)' })
  })

  test('is the logical one unless told otherwise', () => {
    const geometry = { ...resized, mouseSpaceKind: 'display-logical' }
    expect(normalizeGeometryForMouseSpace(resized, null)).toEqual(geometry)
    expect(normalizeGeometryForMouseSpace(null, { kind: 'unknown' })).toBeNull()
    expect(displayKeyFromGeometry(null)).toBe('default')
  })
})

describe('from pixel to pointer and back', () => {
  test('corrects by the calibration, and keeps the intended point', () => {
    const calibration = { scaleX: 1, scaleY: 1, offsetX: 10, offsetY: -6 }
    const command = mapCaptureToScreen(800, 520, resized, calibration)
    expect(command).toMatchObject({ x: 725, y: 484, captureX: 800, captureY: 520, baseX: 735 })
    expect(command.baseY).toBeCloseTo(477.54, 2)
  })

  test('finds every pixel again', () => {
    const physical = normalizeGeometryForMouseSpace(scaledWindows, { kind: 'source-physical' })
    for (const geometry of [resized, scaledWindows, secondOnWindows, physical ?? resized]) {
      for (let pixel = 0; pixel < geometry.captureHeight; pixel++) {
        const { x, y } = mapCaptureToBase(pixel, pixel, geometry)
        expect(mapScreenToCapture(x, y, geometry)).toEqual({ x: pixel, y: pixel })
      }
    }
    expect(mapCaptureToScreen(800, 450, physical)).toMatchObject({ x: 960, y: 540 })
  })

  test('stays within the picture', () => {
    expect(mapScreenToCapture(1535, -1, secondOnWindows)).toEqual({ x: 0, y: 0 })
    expect(mapScreenToCapture(9999, 1080, secondOnWindows)).toEqual({ x: 1919, y: 1079 })
  })

  test.each([null, { ...resized, captureWidth: 0 }])(
    'takes a pixel as it is without a size',
    (geometry) => {
      const pixel = { x: 10, y: 21 }
      expect(mapCaptureToScreen(10.4, 20.6, geometry)).toEqual({
        ...pixel,
        captureX: 10,
        captureY: 21,
      })
      expect(mapScreenToCapture(10.4, 20.6, geometry)).toEqual(pixel)
    },
  )

  test.each([
    {
      calibration: { scaleX: 2, scaleY: 2, offsetX: 100, offsetY: 50 },
      expected: { x: 450, y: 275 },
    },
    { calibration: { scaleX: 0, offsetX: 7, offsetY: 50 }, expected: { x: 1000, y: 550 } },
    { calibration: { scaleX: Infinity, scaleY: NaN }, expected: { x: 1000, y: 600 } },
    { calibration: { offsetX: NaN, scaleY: 1e-320 }, expected: { x: 1000, y: 600 } },
    { calibration: null, expected: { x: 1000, y: 600 } },
  ])('commands $expected for $calibration', ({ calibration, expected }) => {
    expect(commandForPoint({ x: 1000, y: 600 }, calibration)).toEqual(expected)
  })

  test('rounds halves up and knows no negative zero', () => {
    // `toEqual` tells 0 from -0.
    expect([2.5, -2.5, -0.5, -0.2].map(roundHalfUp)).toEqual([3, -2, 0, 0])
  })
})
