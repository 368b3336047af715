import type { Point, Size } from '../platform/desktop'

/** Blue, green, red and alpha of each pixel from 0 to 255, row by row. */
export type Bitmap = Uint8Array
/** Red, green and blue. */
export type Colour = readonly [red: number, green: number, blue: number]

export const CHAR_W = 5
export const CHAR_H = 7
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

/** Draws digits and letters, from their top left corner. Other characters leave a gap. */
export const drawString = (
  bitmap: Bitmap,
  width: number,
  height: number,
  x: number,
  y: number,
  text: string,
  colour: Colour,
  alpha: number,
  scale = 1,
) => {
  let left = x
  for (const character of text.toUpperCase()) {
    for (const dot of GLYPHS.get(character) ?? []) {
      const [dotX, dotY] = [left + dot.x * scale, y + dot.y * scale]
      fillRect(bitmap, width, height, dotX, dotY, scale, scale, ...colour, alpha)
    }
    left += (CHAR_W + GAP) * scale
  }
}

/** Lays a colour over the pixels of a rectangle. What lies outside the picture is left out. */
export const fillRect = (
  bitmap: Bitmap,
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
  const right = Math.min(width, x + rectangleWidth)
  const bottom = Math.min(height, y + rectangleHeight)
  for (let row = Math.max(0, y); row < bottom; row++) {
    for (let column = Math.max(0, x); column < right; column++) {
      blendPixel(bitmap, width, height, column, row, red, green, blue, alpha)
    }
  }
}

/** Lays a colour over one pixel. Neither colour is multiplied by its alpha. */
export const blendPixel = (
  bitmap: Bitmap,
  width: number,
  height: number,
  x: number,
  y: number,
  red: number,
  green: number,
  blue: number,
  alpha: number,
) => {
  if (x < 0 || y < 0 || x >= width || y >= height) return
  const at = (y * width + x) * 4
  const above = alpha / 255
  const below = ((bitmap[at + 3] as number) / 255) * (1 - above)
  const sum = above + below
  if (sum === 0) return
  const mix = (upper: number, lower: number) => Math.round((upper * above + lower * below) / sum)
  bitmap[at] = mix(blue, bitmap[at] as number)
  bitmap[at + 1] = mix(green, bitmap[at + 1] as number)
  bitmap[at + 2] = mix(red, bitmap[at + 2] as number)
  bitmap[at + 3] = Math.round(sum * 255)
}
