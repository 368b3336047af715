import type { Point } from '../platform/desktop'
import { type Calibration, commandForPoint } from '../screen/coordinates'

/** The command that lands on a point of the screen, with that point. */
export const screenCommandForBase = (intended: Point, calibration?: Calibration | null) => ({
  ...commandForPoint(intended, calibration),
  baseX: intended.x,
  baseY: intended.y,
})
