import { drawText, fillRectangle } from '../screen/gridFont'

// Shapes and letters on the plain pixels of a picture.
export { CHAR_H, CHAR_W, measureText } from '../screen/gridFont'

type Colour = readonly [red: number, green: number, blue: number]

export const drawString = (
  pixels: Uint8Array,
  width: number,
  height: number,
  x: number,
  y: number,
  text: string,
  [red, green, blue]: Colour,
  alpha: number,
  scale?: number,
) => drawText({ pixels, width, height }, { x, y }, text, { red, green, blue, alpha }, scale)

export const fillRect = (
  pixels: Uint8Array,
  width: number,
  height: number,
  x: number,
  y: number,
  rectangleWidth: number,
  rectangleHeight: number,
  red: number,
  green: number,
  blue: number,
  alpha: number,
) => {
  const rectangle = { x, y, width: rectangleWidth, height: rectangleHeight }
  fillRectangle({ pixels, width, height }, rectangle, { red, green, blue, alpha })
}

export const blendPixel = (
  pixels: Uint8Array,
  width: number,
  height: number,
  x: number,
  y: number,
  red: number,
  green: number,
  blue: number,
  alpha: number,
) => fillRect(pixels, width, height, x, y, 1, 1, red, green, blue, alpha)
