import { crc32 } from 'node:zlib'
import type { Size } from '../desktop'

/** The signature of every PNG, and the head of its first chunk, which begins with the size. */
const START = Buffer.from('\x89PNG\r\n\x1a\n\0\0\0\rIHDR', 'latin1')
const NO_SIZE: Size = { width: 0, height: 0 }

/** Reads the size of a PNG without decoding it. What is no PNG, cut off or damaged has no size. */
export const pngSize = (png: Buffer): Size => {
  if (!png.subarray(0, START.length).equals(START)) return NO_SIZE
  // Each chunk is its length, four letters, so many bytes, and a checksum.
  for (let chunk = 8, name = ''; name !== 'IEND'; ) {
    if (png.length < chunk + 12) return NO_SIZE
    const content = png.subarray(chunk + 4, chunk + 8 + png.readUInt32BE(chunk))
    const end = chunk + 4 + content.length
    if (png.length < end + 4 || crc32(content) !== png.readUInt32BE(end)) return NO_SIZE
    name = content.toString('latin1', 0, 4)
    chunk = end + 4
  }
  return { width: png.readUInt32BE(START.length), height: png.readUInt32BE(START.length + 4) }
}
