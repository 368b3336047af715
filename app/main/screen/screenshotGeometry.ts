import type { Attachment, Message } from '../../shared/records/conversation'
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
