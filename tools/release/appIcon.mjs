import { readFile, writeFile } from 'node:fs/promises'
import { render, renderPixels } from '../renderSvg.mjs'

const DRAWING = new URL('../../app/assets/art/app-icon-128.svg', import.meta.url)
const VIEW = 48

/** The application's icon in another size, with some room around it. */
const drawIcon = async (size, margin = 0) => {
  const view = VIEW / (1 - 2 * margin)
  const edge = (VIEW - view) / 2
  return (await readFile(DRAWING, 'utf8')).replace(
    /width=.*? viewBox=".*?"/,
    `width="${size}" height="${size}" viewBox="${edge} ${edge} ${view} ${view}"`,
  )
}

/** Windows takes the large one as a PNG, and all others as bare pixels everywhere. */
const ICO_SIZES = [16, 20, 24, 32, 40, 48, 64, 256]

export const writeIco = async (path) => {
  const images = await Promise.all(
    ICO_SIZES.map(async (size) => {
      const drawing = await drawIcon(size)
      return size === 256 ? render(drawing) : toBitmap(await renderPixels(drawing))
    }),
  )
  const head = Buffer.alloc(6 + 16 * images.length)
  head.writeUInt16LE(1, 2)
  head.writeUInt16LE(images.length, 4)
  let start = head.length
  images.forEach((image, index) => {
    const entry = 6 + 16 * index
    // In this byte, 0 stands for 256.
    head.writeUInt8(ICO_SIZES[index] % 256, entry)
    head.writeUInt8(ICO_SIZES[index] % 256, entry + 1)
    head.writeUInt16LE(1, entry + 4)
    head.writeUInt16LE(32, entry + 6)
    head.writeUInt32LE(image.length, entry + 8)
    head.writeUInt32LE(start, entry + 12)
    start += image.length
  })
  await writeFile(path, Buffer.concat([head, ...images]))
}

/** The rows from below, in blue, green, red and opacity, and after them a mask that hides nothing. */
const toBitmap = ({ pixels, width, height }) => {
  const head = Buffer.alloc(40)
  head.writeUInt32LE(40, 0)
  head.writeUInt32LE(width, 4)
  // The mask counts as well.
  head.writeUInt32LE(height * 2, 8)
  head.writeUInt16LE(1, 12)
  head.writeUInt16LE(32, 14)
  const rows = Array.from({ length: height }, (_, row) =>
    Buffer.from(pixels.slice((height - 1 - row) * width * 4, (height - row) * width * 4)),
  )
  const colours = Buffer.concat(rows)
  for (let at = 0; at < colours.length; at += 4) {
    const red = colours[at]
    colours[at] = colours[at + 2]
    colours[at + 2] = red
  }
  return Buffer.concat([head, colours, Buffer.alloc(Math.ceil(width / 32) * 4 * height)])
}

/** What macOS calls the sizes. Those from "ic11" on are for displays of twice the resolution. */
const ICNS_SIZES = {
  icp4: 16,
  icp5: 32,
  ic07: 128,
  ic08: 256,
  ic09: 512,
  ic11: 32,
  ic12: 64,
  ic13: 256,
  ic14: 512,
  ic10: 1024,
}
/** The room that icons of macOS leave on each side. */
const MAC_MARGIN = 0.1

export const writeIcns = async (path) => {
  const images = await Promise.all(
    Object.entries(ICNS_SIZES).map(async ([type, size]) =>
      toChunk(type, await render(await drawIcon(size, MAC_MARGIN))),
    ),
  )
  await writeFile(path, toChunk('icns', Buffer.concat(images)))
}
const toChunk = (type, content) => {
  const head = Buffer.alloc(8, type, 'latin1')
  head.writeUInt32BE(8 + content.length, 4)
  return Buffer.concat([head, content])
}
