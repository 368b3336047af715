import { type CuaAction, onlyGiven } from '../../../modelAccess/interfaces/cuaAction'
import { type Capture, STANDARD_DISPLAY, viewWithin } from '../../../modelAccess/modelView'
import type { Point } from '../../../platform/desktop'
import { roundHalfUp } from '../../../screen/roundHalfUp'

export const standardView = (capture: Capture) => viewWithin(STANDARD_DISPLAY, capture)

/** Turns pixels of the picture into pixels of the capture. */
export const rescaleAction = (action: CuaAction, scale: Point): CuaAction => {
  if (scale.x === 1 && scale.y === 1) return action
  const times = (length: number | undefined, factor: number) =>
    length === undefined ? undefined : roundHalfUp(length * factor)
  return onlyGiven({
    ...action,
    x: times(action.x, scale.x),
    y: times(action.y, scale.y),
    scroll_x: times(action.scroll_x, scale.x),
    scroll_y: times(action.scroll_y, scale.y),
    path: action.path?.map(({ x, y }) => ({
      x: roundHalfUp(x * scale.x),
      y: roundHalfUp(y * scale.y),
    })),
  })
}
