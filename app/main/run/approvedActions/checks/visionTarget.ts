import { extractJsonObject } from '../../../modelAccess/answers/modelJson'
import type { CallModel, ModelRequest } from '../../../modelAccess/callModel'
import { DEFAULT_CELL_H, DEFAULT_CELL_W, gridDimensions } from '../../../screen/cellCoords'
import type { GridOverlay } from '../../../screen/gridOverlay'
import type { ScreenshotGeometry } from '../../../screen/screenshotGeometry'

const GRID_INTRO = 'You see a desktop screenshot with a labeled grid overlay.'
const ANSWER_FORM = 'Return ONLY JSON: {"target_cell":"G12"}'
const HOMING_SYSTEM = [
  GRID_INTRO,
  'Each cell shows an ID like A1, G12 (column letter + row number; row 1 is top).',
  ANSWER_FORM,
  'Pick the cell that contains the clickable target. For an app icon (taskbar, dock, Start menu, tray, or desktop), pick the cell over the icon graphic itself, not the empty padding around it.',
  'Do NOT return pixel coordinates — only target_cell.',
].join('\n')
const CURSOR_SYSTEM = [
  GRID_INTRO,
  ANSWER_FORM,
  'Which cell contains the mouse pointer tip / cursor hotspot?',
  'If the cursor is between cells, pick the cell under the pointer tip.',
].join('\n')

export type VisionDependencies = Pick<GridOverlay, 'overlayGridOnDataUrl'> & {
  callModel: CallModel
}
export type VisionRequest = Pick<ModelRequest, 'settingsState' | 'apiKey'> & {
  imageDataUrl: string
  geometry: Pick<ScreenshotGeometry, 'captureWidth' | 'captureHeight'>
}
type Question = { system: string; userText: string; debugTag: string }

/** Asks a model in which cell of the whole screen something lies. Null when its answer names none. */
export const createVisionTarget = ({ callModel, overlayGridOnDataUrl }: VisionDependencies) => {
  const askForCell = async (
    { settingsState, apiKey, imageDataUrl }: VisionRequest,
    question: Question,
  ) => {
    const grid = { cellW: DEFAULT_CELL_W, cellH: DEFAULT_CELL_H }
    const picture = overlayGridOnDataUrl(imageDataUrl, grid)
    const request = { settingsState, apiKey, ...question, imageDataUrl: picture }
    return parseTargetCellResponse(await callModel(request))
  }

  const locateTargetCell = (request: VisionRequest, targetDescription: string) => {
    const cell = `${DEFAULT_CELL_W}×${DEFAULT_CELL_H}px`
    const userText = [
      `Find the cell containing: ${targetDescription}`,
      `Step 1. ${countCells(request)}, cell ${cell}.`,
      'Reply with target_cell only.',
    ].join('\n')
    const debugTag = 'vision-target.step1'
    return askForCell(request, { system: HOMING_SYSTEM, userText, debugTag })
  }
  const locateCursorCell = (request: VisionRequest) => {
    const userText = `Which cell contains the mouse cursor? ${countCells(request)}. Reply with target_cell only.`
    return askForCell(request, { system: CURSOR_SYSTEM, userText, debugTag: 'vision-cursor' })
  }
  return { locateTargetCell, locateCursorCell }
}

/** Reads the cell that the model names, even when the grid has no such cell. */
export const parseTargetCellResponse = (raw: string) => {
  const { target_cell: cell }: Record<string, unknown> = { ...extractJsonObject(raw) }
  return cell ? String(cell).trim().toUpperCase() || null : null
}

const countCells = ({ geometry }: Pick<VisionRequest, 'geometry'>) => {
  const { cols, rows } = gridDimensions(geometry.captureWidth, geometry.captureHeight)
  return `Grid: ${cols}×${rows}`
}
