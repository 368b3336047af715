import type { Point, Size } from '../platform/desktop'
import { roundHalfUp } from '../screen/roundHalfUp'

/** How a model sees the screen. */
export type View = {
  /** Of the capture. */
  size: Size
  /** Of the picture that the model gets. */
  display: Size
  /** How many pixels of the capture are in one of the picture. */
  scale: Point
}

/** No picture is wider than the standard one, which also stands for a capture whose size nobody knows. */
export const viewWithin = (standard: Size, capture: Partial<Size>): View => {
  const size = {
    width: capture.width || standard.width,
    height: capture.height || standard.height,
  }
  const width = Math.min(size.width, standard.width)
  const height = roundHalfUp((size.height * width) / size.width)
  return {
    size,
    display: { width, height },
    scale: { x: size.width / width, y: size.height / height },
  }
}

/** The capture as large as the model gets it. One that fits keeps its own pixels. */
export const fitToView = (
  imageDataUrl: string,
  { display, scale }: View,
  resize: (dataUrl: string, size: Size) => string,
) => (scale.x === 1 ? imageDataUrl : resize(imageDataUrl, display))
