import { extractJsonObject } from '../../../modelAccess/answers/modelJson'
import type { CallModel, ModelRequest } from '../../../modelAccess/callModel'
import type { Point } from '../../../platform/desktop'
import {
  aimPointForCell,
  DEFAULT_CELL_H,
  DEFAULT_CELL_W,
  gridDimensions,
} from '../../../screen/cellCoords'
import type { GridOverlay } from '../../../screen/gridOverlay'
import type { ScreenshotGeometry } from '../../../screen/screenshotGeometry'

const GRID_INTRO = 'You see a desktop screenshot with a labeled grid overlay.'
const ANSWER_FORM = 'Return ONLY JSON: {"target_cell":"G12"}'
export const HOMING_SYSTEM = [
  GRID_INTRO,
  'Each cell shows an ID like A1, G12 (column letter + row number; row 1 is top).',
  ANSWER_FORM,
  'Pick the cell that contains the clickable target. For an app icon (taskbar, dock, Start menu, tray, or desktop), pick the cell over the icon graphic itself, not the empty padding around it.',
  'Do NOT return pixel coordinates — only target_cell.',
].join('\n')
export const CURSOR_SYSTEM = [
  GRID_INTRO,
  ANSWER_FORM,
  'Which cell contains the mouse pointer tip / cursor hotspot?',
  'If the cursor is between cells, pick the cell under the pointer tip.',
].join('\n')

export type VisionRequest = Pick<ModelRequest, 'settingsState' | 'apiKey'> & {
  callModel: CallModel
  /** The whole screen. */
  imageDataUrl: string
  geometry: Pick<ScreenshotGeometry, 'captureWidth' | 'captureHeight'>
  /** Without it, the model has to imagine the grid. */
  overlayGridOnDataUrl?: GridOverlay['overlayGridOnDataUrl']
}
type Question = { system: string; userText: string; debugTag: string }
export type CellAnswer = {
  /** Null when the answer names none. The screen need not have it. */
  target_cell: string | null
  /** Where to click for the cell, if the screen has it. */
  target: Point | null
  /** What the model has answered. */
  raw: string
}

/** Asks a model in which cell of the screen a target is. */
export const locateTargetCell = ({
  targetDescription,
  stepIndex = 0,
  ...request
}: VisionRequest & { targetDescription: string; stepIndex?: number }) => {
  const step = stepIndex + 1
  const cell = `${DEFAULT_CELL_W}×${DEFAULT_CELL_H}px`
  const userText = [
    `Find the cell containing: ${targetDescription}`,
    `Step ${step}. ${countCells(request)}, cell ${cell}.`,
    'Reply with target_cell only.',
  ].join('\n')
  const debugTag = `vision-target.step${step}`
  return askForCell(request, { system: HOMING_SYSTEM, userText, debugTag })
}

/** Asks a model in which cell of the screen the pointer is. */
export const locateCursorCell = (request: VisionRequest) => {
  const userText = `Which cell contains the mouse cursor? ${countCells(request)}. Reply with target_cell only.`
  return askForCell(request, { system: CURSOR_SYSTEM, userText, debugTag: 'vision-cursor' })
}

const askForCell = async (request: VisionRequest, question: Question) => {
  const { callModel, settingsState, apiKey, overlayGridOnDataUrl, geometry } = request
  const grid = { cellW: DEFAULT_CELL_W, cellH: DEFAULT_CELL_H }
  const imageDataUrl = overlayGridOnDataUrl?.(request.imageDataUrl, grid) ?? request.imageDataUrl
  const raw = await callModel({ settingsState, apiKey, ...question, imageDataUrl })
  return parseTargetCellResponse(raw, geometry.captureWidth, geometry.captureHeight)
}

/** Reads the cell that a model names, even when the grid has no such cell. */
export const parseTargetCellResponse = (
  raw: string,
  width: number,
  height: number,
  cellW = DEFAULT_CELL_W,
  cellH = DEFAULT_CELL_H,
): CellAnswer => {
  const { target_cell: named }: Record<string, unknown> = { ...extractJsonObject(raw) }
  const id = named ? String(named).trim().toUpperCase() : ''
  const point = aimPointForCell(id, width, height, cellW, cellH)
  return { target_cell: id || null, target: point && { x: point.x, y: point.y }, raw }
}

const countCells = ({ geometry }: Pick<VisionRequest, 'geometry'>) => {
  const { cols, rows } = gridDimensions(geometry.captureWidth, geometry.captureHeight)
  return `Grid: ${cols}×${rows}`
}
