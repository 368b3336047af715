import { nativeImage } from '../platform/linux/nativeImage'
import { createGridOverlay, drawGrid, type GridOptions } from '../screen/gridOverlay'

export { DEFAULT_CELL_H, DEFAULT_CELL_W } from '../screen/cellCoords'

export const overlayGridOnDataUrl = createGridOverlay({ nativeImage }).overlayGridOnDataUrl

type Labels = Pick<GridOptions, 'glyphScale' | 'cornerLabels'>

/** Draws the labelled grid on the plain pixels of a picture. */
export const drawGridOnBitmap = (
  pixels: Uint8Array,
  width: number,
  height: number,
  cellW?: number,
  cellH?: number,
  labels?: Labels,
) => drawGrid({ pixels, width, height }, { cellW, cellH, ...labels })
