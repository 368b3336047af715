/** Renders the tray's pictures from `velmo.svg`. They are committed, so run it only after changing that. */
import { readFile, writeFile } from 'node:fs/promises'
import { Transformer } from '@napi-rs/image'

/** In the order of the drawing's columns, each as wide and as high as `CELL`. */
const STATES = ['idle', 'thinking', 'working', 'done', 'needs-attention']
const CELL = 48
const SIZES = [16, 20, 22, 24, 32, 44, 48, 64]
const folder = new URL('../app/assets/tray/', import.meta.url)

const renderAll = async () => {
  const drawing = await readFile(new URL('velmo.svg', folder), 'utf8')
  for (const [column, state] of STATES.entries()) {
    for (const size of SIZES) {
      const row = size === 16 ? 1 : 0
      const cell = `${column * CELL} ${row * CELL} ${CELL} ${CELL}`
      const svg = drawing.replace(
        /viewBox=".*?"/,
        `viewBox="${cell}" width="${size}" height="${size}"`,
      )
      await writeFile(new URL(`${state}-${size}.png`, folder), await render(svg, size))
    }
  }
}

/** The library draws small pictures many times too large, and its own resizing whitens soft edges. */
const render = async (svg, size) => {
  const large = Transformer.fromSvg(svg)
  const { width } = await large.metadata()
  const pixels = shrink(await large.rawPixels(), width / size, size)
  return Transformer.fromRgbaPixels(pixels, size, size).png()
}

/** Each pixel becomes the mean of the `scale` × `scale` it stands for, their colours weighed by opacity. */
const shrink = (large, scale, size) => {
  const pixels = new Uint8Array(size * size * 4)
  for (let at = 0; at < size * size; at++) {
    const left = (at % size) * scale
    const top = Math.floor(at / size) * scale
    let [red, green, blue, opacity] = [0, 0, 0, 0]
    for (let y = top; y < top + scale; y++) {
      for (let x = left; x < left + scale; x++) {
        const from = (y * size * scale + x) * 4
        const alpha = large[from + 3]
        red += large[from] * alpha
        green += large[from + 1] * alpha
        blue += large[from + 2] * alpha
        opacity += alpha
      }
    }
    if (opacity === 0) continue
    const colour = [red, green, blue].map((sum) => Math.round(sum / opacity))
    pixels.set([...colour, Math.round(opacity / scale ** 2)], at * 4)
  }
  return pixels
}

await renderAll()
