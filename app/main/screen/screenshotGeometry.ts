import type { Attachment, Message } from '../../shared/records/conversation'
import type { Display } from '../platform/desktop'
import type { CaptureSpace } from './displayGeometry'

/** What a chat keeps of a capture: never its pixels. */
export type ScreenshotAttachment = {
  width: number
  height: number
  sourceWidth: number
  sourceHeight: number
} & CaptureSpace & { captureMethod: CaptureMethod }

export type CaptureMethod = 'screencapture' | 'screenshot-program' | 'unknown'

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

type Sizes = Pick<
  ScreenshotGeometry,
  'captureWidth' | 'captureHeight' | 'sourceWidth' | 'sourceHeight' | 'screenWidth' | 'screenHeight'
>
/** The least that a geometry has. On a primary display without a scale, the rest follows from it. */
export type GivenGeometry = Sizes & Partial<ScreenshotGeometry>

export const completeGeometry = (given: GivenGeometry): ScreenshotGeometry => {
  const { boundsX = 0, boundsY = 0 } = given
  return {
    captureWidth: given.captureWidth,
    captureHeight: given.captureHeight,
    sourceWidth: given.sourceWidth,
    sourceHeight: given.sourceHeight,
    screenWidth: given.screenWidth,
    screenHeight: given.screenHeight,
    scaleFactor: given.scaleFactor || 1,
    boundsX,
    boundsY,
    physicalBoundsX: given.physicalBoundsX ?? boundsX,
    physicalBoundsY: given.physicalBoundsY ?? boundsY,
    displayId: given.displayId ?? 'primary',
    screenSpaceKind: given.screenSpaceKind || 'display-logical',
    screenLabel: given.screenLabel || null,
    displayCount: given.displayCount ?? null,
    captureMethod: given.captureMethod || 'unknown',
  }
}

/** Attachments of earlier versions lack some of the fields. Without a size there is no geometry. */
export function geometryFromAttachment(attachment: ScreenshotAttachment): ScreenshotGeometry
export function geometryFromAttachment(
  attachment: Partial<ScreenshotAttachment>,
): ScreenshotGeometry | null
export function geometryFromAttachment(
  attachment: Partial<ScreenshotAttachment>,
): ScreenshotGeometry | null {
  const { width, height } = attachment
  if (!width || !height) return null
  return completeGeometry({
    ...attachment,
    captureWidth: width,
    captureHeight: height,
    sourceWidth: attachment.sourceWidth || width,
    sourceHeight: attachment.sourceHeight || height,
    screenWidth: attachment.screenWidth || width,
    screenHeight: attachment.screenHeight || height,
  })
}

export const findLatestScreenshotGeometry = ({
  messages = [],
}: {
  messages?: Partial<Pick<Message, 'attachments'>>[]
}) => {
  for (const { attachments = [] } of messages.toReversed()) {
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

/** Whether the key is of this display, wherever it lay then, and however large it was. */
export const isKeyOfDisplay = (displayKey: string, geometry: GivenGeometry) => {
  const { screenSpaceKind, displayId } = completeGeometry(geometry)
  return displayKey.startsWith(`${screenSpaceKind}:${displayId}:`)
}

/** Changes when the display moves, or its size or scale does. */
export const displayKeyFromGeometry = (geometry: GivenGeometry | null) => {
  if (!geometry) return 'default'
  const { screenSpaceKind, displayId, boundsX, boundsY, screenWidth, screenHeight, scaleFactor } =
    completeGeometry(geometry)
  return [
    screenSpaceKind,
    displayId,
    boundsX,
    boundsY,
    screenWidth,
    screenHeight,
    scaleFactor,
  ].join(':')
}

/** Whether a display is still where it was when this picture of it was taken, in the same size and scale. */
export const isAsCaptured = (geometry: GivenGeometry, displays: Display[]) =>
  displays.some(
    ({ id, bounds, scaleFactor }) =>
      displayKeyFromGeometry(geometry) ===
      displayKeyFromGeometry({
        ...geometry,
        displayId: String(id),
        boundsX: bounds.x,
        boundsY: bounds.y,
        screenWidth: bounds.width,
        screenHeight: bounds.height,
        scaleFactor,
      }),
  )
