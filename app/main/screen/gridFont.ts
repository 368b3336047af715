import type { Point, Rectangle, Size } from '../platform/desktop'
import { roundHalfUp } from './roundHalfUp'

/** Blue, green, red and alpha of each pixel, row by row. */
export type Bitmap = Size & { pixels: Buffer }
/** Each from 0 to 255. */
type Colour = { red: number; green: number; blue: number; alpha: number }

const CHAR_W = 5
const CHAR_H = 7
const GAP = 1

const DRAWN_GLYPHS = [
  {
    characters: '0123456789',
    rows: [
      '.###. ..#.. .###. ##### ...#. ##### ..##. ##### .###. .###.',
      '#...# .##.. #...# ...#. ..##. #.... .#... ....# #...# #...#',
      '#..## ..#.. ....# ..#.. .#.#. ####. #.... ...#. #...# #...#',
      '#.#.# ..#.. ...#. ...#. #..#. ....# ####. ..#.. .###. .####',
      '##..# ..#.. ..#.. ....# ##### ....# #...# .#... #...# ....#',
      '#...# ..#.. .#... #...# ...#. #...# #...# .#... #...# ...#.',
      '.###. .###. ##### .###. ...#. .###. .###. .#... .###. .##..',
    ],
  },
  {
    characters: 'ABCDEFGHIJKLM',
    rows: [
      '.###. ####. .###. ###.. ##### ##### .###. #...# ##### ..### #...# #.... #...#',
      '#...# #...# #...# #..#. #.... #.... #...# #...# ..#.. ...#. #..#. #.... ##.##',
      '#...# #...# #.... #...# #.... #.... #.... #...# ..#.. ...#. #.#.. #.... #.#.#',
      '##### ####. #.... #...# ####. ####. #.### ##### ..#.. ...#. ##... #.... #.#.#',
      '#...# #...# #.... #...# #.... #.... #...# #...# ..#.. ...#. #.#.. #.... #...#',
      '#...# #...# #...# #..#. #.... #.... #...# #...# ..#.. #..#. #..#. #.... #...#',
      '#...# ####. .###. ###.. ##### #.... .#### #...# ##### .##.. #...# ##### #...#',
    ],
  },
  {
    characters: 'NOPQRSTUVWXYZ',
    rows: [
      '#...# .###. ####. .###. ####. .#### ##### #...# #...# #...# #...# #...# #####',
      '#...# #...# #...# #...# #...# #.... ..#.. #...# #...# #...# #...# #...# ....#',
      '##..# #...# #...# #...# #...# #.... ..#.. #...# #...# #...# .#.#. .#.#. ...#.',
      '#.#.# #...# ####. #...# ####. .###. ..#.. #...# .#.#. #.#.# ..#.. ..#.. ..#..',
      '#..## #...# #.... #.#.# #.#.. ....# ..#.. #...# .#.#. #.#.# .#.#. ..#.. .#...',
      '#...# #...# #.... #..#. #..#. ....# ..#.. #...# ..#.. #.#.# #...# ..#.. #....',
      '#...# .###. #.... .##.# #...# ####. ..#.. .###. ..#.. .#.#. #...# ..#.. #####',
    ],
  },
]

/** Where the character in this place of the rows has its dots. */
const dotsOf = (rows: string[], place: number): Point[] =>
  rows.flatMap((row, y) => {
    const dots = row.split(' ')[place] ?? ''
    return [...dots].flatMap((dot, x) => (dot === '#' ? { x, y } : []))
  })

const GLYPHS = new Map(
  DRAWN_GLYPHS.flatMap(({ characters, rows }) =>
    [...characters].map((character, place) => [character, dotsOf(rows, place)] as const),
  ),
)

export const measureText = (text: string, scale = 1): Size => ({
  width: text ? (text.length * (CHAR_W + GAP) - GAP) * scale : 0,
  height: CHAR_H * scale,
})

/** Digits and letters, from their top left corner. Other characters leave a gap. */
export const drawString = (
  bitmap: Bitmap,
  { x, y }: Point,
  text: string,
  colour: Colour,
  scale = 1,
) => {
  let left = x
  for (const character of text.toUpperCase()) {
    for (const dot of GLYPHS.get(character) ?? []) {
      const block = {
        x: left + dot.x * scale,
        y: y + dot.y * scale,
        width: scale,
        height: scale,
      }
      fillRect(bitmap, block, colour)
    }
    left += (CHAR_W + GAP) * scale
  }
}

/** What lies outside the picture is left out. */
export const fillRect = (bitmap: Bitmap, { x, y, width, height }: Rectangle, colour: Colour) => {
  for (let row = y; row < y + height; row++) {
    for (let column = x; column < x + width; column++) blendPixel(bitmap, column, row, colour)
  }
}

/** Lays a colour over a pixel. Neither colour is multiplied by its alpha. */
export const blendPixel = (
  { pixels, width, height }: Bitmap,
  x: number,
  y: number,
  { red, green, blue, alpha }: Colour,
) => {
  if (x < 0 || y < 0 || x >= width || y >= height) return
  const at = (y * width + x) * 4
  const above = alpha / 255
  const below = (pixels.readUInt8(at + 3) / 255) * (1 - above)
  const sum = above + below
  if (sum === 0) return
  pixels[at] = roundHalfUp((blue * above + pixels.readUInt8(at) * below) / sum)
  pixels[at + 1] = roundHalfUp((green * above + pixels.readUInt8(at + 1) * below) / sum)
  pixels[at + 2] = roundHalfUp((red * above + pixels.readUInt8(at + 2) * below) / sum)
  pixels[at + 3] = roundHalfUp(sum * 255)
}
