import type { Point } from '../../../platform/desktop'
import { alignCursorToCapture, alignCursorToCell, measureCursor, type Pointer } from './alignCursor'
import {
  type CellAnswer,
  locateCursorCell,
  locateTargetCell,
  type VisionRequest,
} from './visionTarget'

/** How far the pointer may be from its target, in pixels of the capture. */
export const PRECISE_CAPTURE_TOLERANCE_PX = 18
/** How far where a wrong click does little harm: half a cell. */
export const HALF_CELL_TOLERANCE_PX = 40

/** Targets whose cell is not checked by a model a second time. */
const UNCHECKED_TARGET_RE = /\bchrome\b/i

type Target = { lockedCell: string; targetDescription: string }
export type ClickRequest = Pointer &
  Omit<VisionRequest, 'geometry' | 'imageDataUrl'> &
  Target & {
    /** Takes a new picture of the screen. */
    refreshImageDataUrl: () => Promise<string>
    /** Null when the pointer may be anywhere in the cell. */
    lockedCapture: Point | null
    destructive?: boolean
  }
type Seen = {
  /** Where a model sees the pointer, when it was asked, or else where it was measured. */
  cursorCell?: string | null
  cursorCellMeasured?: string | null
  /** How far the pointer is from its point, in pixels of the capture. */
  preciseErrorPx?: number
}
type Confirmed = Seen & {
  ok: true
  confirmMethod: string
  /** The cell that holds the target. */
  verifyCell: string
  cursorCapture: Point
  /** Where the pointer was sent on the capture. */
  aim: Point
}
type Refused = Seen & { ok: false; error: string; verify?: CellAnswer }
type ClickConfirmation = Confirmed | Refused

/** The screen, with the pointer where it was sent. */
type Aligned = {
  screen: VisionRequest
  aim: Point
  cursor: NonNullable<ReturnType<typeof measureCursor>>
}
type Realign = () => Promise<Aligned>

/**
 * Puts the pointer on a target, and tells whether it is there. What a model sees never makes up for a pointer that is
 * measured elsewhere.
 */
export const confirmClick = async (request: ClickRequest): Promise<ClickConfirmation> => {
  const { lockedCell, lockedCapture, refreshImageDataUrl } = request
  const align = async (passes: number) => {
    const { aim } = lockedCapture
      ? await alignCursorToCapture({ ...request, capture: lockedCapture, passes })
      : await alignCursorToCell({ ...request, cellId: lockedCell, passes })
    const imageDataUrl = await refreshImageDataUrl()
    return { screen: { ...request, imageDataUrl }, aim, cursor: measureCursor(request, aim) }
  }
  const { cursor, ...first } = await align(2)
  if (!cursor) return refused('Cannot read mouse position for click confirmation.')
  const realign = async () => {
    const second = await align(4)
    return { ...second, cursor: second.cursor ?? cursor }
  }
  const confirm = lockedCapture ? confirmPoint : confirmCell
  return confirm(request, { ...first, cursor }, realign)
}

const confirmPoint = async (
  { lockedCell, destructive }: ClickRequest,
  first: Aligned,
  realign: Realign,
): Promise<ClickConfirmation> => {
  const confirmed = (confirmMethod: string, at: Aligned) => ({
    ...confirmedAt(at, { confirmMethod, verifyCell: lockedCell, cursorCell: at.cursor.cell }),
    preciseErrorPx: at.cursor.errorPx,
  })
  if (isPrecise(first)) return confirmed('precise-measure', first)
  const second = await realign()
  if (isPrecise(second)) return confirmed('precise-realign-measure', second)
  const { cell, errorPx } = second.cursor
  const isNear = cell === lockedCell || errorPx <= HALF_CELL_TOLERANCE_PX
  if (isNear && !destructive) return confirmed('cell-fallback', second)

  const { target_cell: cursorCell } = await locateCursorCell(second.screen)
  const places = `error ${Math.round(errorPx)} px, ${describePlaces(cell, cursorCell)}`
  const error = `Cursor not on precise target (${places}).`
  return refused(error, { cursorCell, cursorCellMeasured: cell, preciseErrorPx: errorPx })
}

const confirmCell = async (
  { lockedCell, targetDescription }: ClickRequest,
  first: Aligned,
  realign: Realign,
): Promise<ClickConfirmation> => {
  if (!UNCHECKED_TARGET_RE.test(targetDescription)) {
    const check = await verifyClickTarget({ ...first.screen, lockedCell, targetDescription })
    if (!check.ok) return check
  }
  const confirmed = (confirmMethod: string, at: Aligned, cursorCell: string) =>
    confirmedAt(at, { confirmMethod, verifyCell: lockedCell, cursorCell })

  if (first.cursor.cell === lockedCell) {
    const { target_cell: seen } = await locateCursorCell(first.screen)
    const method = seen === lockedCell ? 'measure+vision' : 'measure-on-validated-cell'
    return confirmed(method, first, seen ?? lockedCell)
  }
  const second = await realign()
  const { cell } = second.cursor
  if (cell === lockedCell) return confirmed('realign+measure', second, cell)
  const { target_cell: cursorCell } = await locateCursorCell(second.screen)
  const error = `Cursor not on ${lockedCell} (${describePlaces(cell, cursorCell)}).`
  return refused(error, { cursorCell, cursorCellMeasured: cell })
}

/** Asks a model whether a target is in the cell in which it was found. In a dock, the next cell has another icon. */
export const verifyClickTarget = async ({ lockedCell, ...request }: VisionRequest & Target) => {
  const verify = await locateTargetCell(request)
  const seen = verify.target_cell
  if (seen === lockedCell) return { ok: true as const, verifyCell: seen, verify }
  const error = seen
    ? `Vision sees ${seen} but locked ${lockedCell} - wrong dock icon (will not click).`
    : 'Pre-click vision did not return a target_cell.'
  return { ok: false as const, error, verify }
}

const isPrecise = ({ cursor }: Aligned) => cursor.errorPx <= PRECISE_CAPTURE_TOLERANCE_PX

const confirmedAt = <Found>({ aim, cursor }: Aligned, found: Found) => ({
  ok: true as const,
  ...found,
  cursorCellMeasured: cursor.cell,
  cursorCapture: cursor.capture,
  aim,
})
const refused = (error: string, seen: Seen = {}): Refused => ({ ok: false, error, ...seen })

const describePlaces = (measuredCell: string | null, seenCell: string | null) =>
  `measured ${measuredCell ?? '?'}, vision ${seenCell ?? '?'}`
