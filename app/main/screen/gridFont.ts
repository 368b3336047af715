import type { Point, Rectangle, Size } from '../platform/desktop'

/** Blue, green, red and alpha of each pixel, row by row. */
export type Bitmap = Size & { pixels: Uint8Array }
/** Each from 0 to 255. */
type Colour = { red: number; green: number; blue: number; alpha: number }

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
export const drawText = (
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
      fillRectangle(bitmap, block, colour)
    }
    left += (CHAR_W + GAP) * scale
  }
}

/** Lays a colour over the pixels of a rectangle. What lies outside the picture is left out. */
export const fillRectangle = (
  { pixels, width, height }: Bitmap,
  rectangle: Rectangle,
  { red, green, blue, alpha }: Colour,
) => {
  const above = alpha / 255
  const [left, right] = [Math.max(0, rectangle.x), Math.min(width, rectangle.x + rectangle.width)]
  const bottom = Math.min(height, rectangle.y + rectangle.height)
  for (let y = Math.max(0, rectangle.y); y < bottom; y++) {
    for (let at = (y * width + left) * 4; at < (y * width + right) * 4; at += 4) {
      const below = ((pixels[at + 3] as number) / 255) * (1 - above)
      const sum = above + below
      if (sum === 0) continue
      // Neither colour is multiplied by its alpha.
      const mix = (upper: number, lower: number) =>
        Math.round((upper * above + lower * below) / sum)
      pixels[at] = mix(blue, pixels[at] as number)
      pixels[at + 1] = mix(green, pixels[at + 1] as number)
      pixels[at + 2] = mix(red, pixels[at + 2] as number)
      pixels[at + 3] = Math.round(sum * 255)
    }
  }
}
