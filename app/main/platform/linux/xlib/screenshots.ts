import { CompressionType, FilterType, Transformer } from '@napi-rs/image'
import type { Screenshots } from '../../desktop'
import { screen } from './screen'
import { readScreen, readThumbnail } from './screenPixels'

// The one that is quickest to write and to read again.
const ENCODING = { compressionType: CompressionType.Fast, filterType: FilterType.Up }

export const screenshots: Screenshots = {
  listDisplays: async () =>
    screen.getAllDisplays().map(({ id, bounds: { x, y, width, height } }) => ({
      name: String(id),
      left: x,
      top: y,
      width,
      height,
    })),
  capture: async (displayName) => {
    const display = screen.getAllDisplays().find(({ id }) => id === displayName)
    if (!display) throw new Error(`The display ${displayName} is gone.`)
    const { width, height } = display.bounds
    // The library copies the pixels at once, and encodes them in another thread.
    return Transformer.fromRgbaPixels(readScreen(display.bounds), width, height).png(ENCODING)
  },
  thumbnail: async ({ bounds }, size) => readThumbnail(bounds, size),
}
