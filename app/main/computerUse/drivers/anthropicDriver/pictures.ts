import type { ImageBlockParam } from '@anthropic-ai/sdk/resources/messages'
import { imageBlock } from '../../../modelAccess/interfaces/messagesInterface'
import {
  ANTHROPIC_DISPLAY,
  type Capture,
  fitToView,
  type View,
  viewWithin,
} from '../../../modelAccess/modelView'
import type { Rectangle } from '../../../platform/desktop'
import { clamp } from '../../../screen/clamp'
import { roundHalfUp } from '../../../screen/roundHalfUp'
import type { CuaDriverOptions } from '../computerUseDriver'

/** A smaller part of the capture tells the model nothing. */
const MIN_ZOOM_SIDE = 8

export type Frame = View & { image: ImageBlockParam }

export type ImageOptions = Pick<CuaDriverOptions, 'resize'> & {
  crop: (dataUrl: string, rectangle: Rectangle) => string
}

export const anthropicView = (capture: Capture) => viewWithin(ANTHROPIC_DISPLAY, capture)

/** Puts captures into messages. */
export const createPictures = ({ resize, crop }: ImageOptions) => {
  const prepImage = (capture: Capture): Frame => {
    const { imageDataUrl = '' } = capture
    const view = anthropicView(capture)
    return { ...view, image: imageBlock(fitToView(imageDataUrl, view, resize)) }
  }

  /** A part of the capture from its own pixels, as large as the whole is shown. */
  const zoomImage = (capture: Capture, rect: Rectangle) => {
    const { imageDataUrl = '' } = capture
    const { size: whole, display } = anthropicView(capture)
    const x = clamp(rect.x, 0, whole.width - 1)
    const y = clamp(rect.y, 0, whole.height - 1)
    const width = Math.min(rect.width, whole.width - x)
    const height = Math.min(rect.height, whole.height - y)
    if (Math.min(width, height) < MIN_ZOOM_SIDE) {
      throw new Error('zoom region is empty or outside the screen')
    }
    const factor = Math.min(display.width / width, display.height / height)
    const region = crop(imageDataUrl, { x, y, width, height })
    const size = { width: roundHalfUp(width * factor), height: roundHalfUp(height * factor) }
    return imageBlock(resize(region, size))
  }

  return { prepImage, zoomImage }
}
