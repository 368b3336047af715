import type { Point } from '../platform/desktop'
import type { PointerCommand } from '../screen/coordinates'
import { roundHalfUp } from '../screen/roundHalfUp'

export const SETTLE_MS = 200
/** A landing this close to its point is accepted. */
export const POINTER_TOLERANCE_PX = 6
/** A larger miss has a cause that no second move mends. */
const CORRECTABLE_PX = 24
/** The user may just have taken the pointer away. After this time the agent's turn has ended for that. */
const UNTIL_REPORTED_MS = 100
/** A busy machine takes this long to report it. */
const UNTIL_REPORTED_LATE_MS = 1000

export type PointerInput = {
  moveMouse(x: number, y: number): Promise<void>
  /** Fails once the agent's turn has ended. */
  wait(ms: number): Promise<void>
  /** Null, or missing, where nobody can tell. */
  getMousePos?(): Point | null
}

/** Moves the pointer and reads where it really landed. */
export const measurePointerAt = async (input: PointerInput, x: number, y: number) => {
  const targetX = roundHalfUp(x)
  const targetY = roundHalfUp(y)
  await input.moveMouse(targetX, targetY)
  await input.wait(SETTLE_MS)
  const actual = input.getMousePos?.() ?? null
  if (!actual) return { targetX, targetY, actual, deltaX: null, deltaY: null, errorPx: null }
  const deltaX = actual.x - targetX
  const deltaY = actual.y - targetY
  return { targetX, targetY, actual, deltaX, deltaY, errorPx: Math.hypot(deltaX, deltaY) }
}

/** Places the pointer, corrects a small miss once, and fails where it cannot be placed. */
export const moveMouseToCapturePoint = async (
  input: PointerInput,
  command: PointerCommand,
  log: string[],
  platform: string = process.platform,
) => {
  const intended = intendedPoint(command)
  const place = `(${intended.x},${intended.y})`
  const first = await measurePointerAt(input, command.x, command.y)
  if (!first.actual) {
    log.push('mouse: could not read cursor after move.')
    return first
  }
  const { targetX, targetY, actual } = first
  const errorPx = distance(actual, intended)
  const error = errorPx.toFixed(1)
  log.push(
    `mouse: intended ${place} command (${targetX},${targetY}) landed (${actual.x},${actual.y}) error ${error} px`,
  )
  const asPlaced = { intendedX: intended.x, intendedY: intended.y }
  if (errorPx <= POINTER_TOLERANCE_PX) return { ...first, ...asPlaced, errorPx }

  if (errorPx <= CORRECTABLE_PX) {
    await input.wait(UNTIL_REPORTED_MS)
    const x = targetX - (actual.x - intended.x)
    const y = targetY - (actual.y - intended.y)
    const second = await measurePointerAt(input, x, y)
    if (second.actual) {
      const errorPx = distance(second.actual, intended)
      const landed = `(${second.actual.x},${second.actual.y})`
      log.push(
        `mouse: corrected command (${x},${y}) landed ${landed} error ${errorPx.toFixed(1)} px`,
      )
      if (errorPx <= POINTER_TOLERANCE_PX) {
        return { ...second, ...asPlaced, errorPx, corrected: true }
      }
    }
  }
  await input.wait(UNTIL_REPORTED_LATE_MS)
  // macOS drops moves silently where the user has not allowed them. Elsewhere there is nothing to allow.
  const advice = platform === 'darwin' ? ' Check Accessibility permission and retry.' : ''
  throw new Error(`Pointer landed ${error} px from intended ${place}.${advice}`)
}

/** Where a command is meant to take the pointer, before any calibration. */
export const intendedPoint = ({ x, y, baseX = x, baseY = y }: PointerCommand): Point => ({
  x: baseX,
  y: baseY,
})

export const distance = (a: Point, b: Point) => Math.hypot(a.x - b.x, a.y - b.y)
