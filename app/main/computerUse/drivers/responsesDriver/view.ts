import { onlyGiven } from '../../../../shared/onlyGiven'
import type { CuaAction } from '../../../modelAccess/interfaces/cuaAction'
import type { NormalizedResponse } from '../../../modelAccess/interfaces/responsesReply'
import { type Capture, STANDARD_DISPLAY, viewWithin } from '../../../modelAccess/modelView'
import { roundHalfUp } from '../../../screen/roundHalfUp'

/** Stands for a capture whose size nobody knows. Clicks hit worse on wider pictures. */
export const DEFAULT_DISPLAY = STANDARD_DISPLAY

export const standardView = (capture: Capture) => viewWithin(DEFAULT_DISPLAY, capture)

/** Turns pixels of the picture into pixels of the capture. */
export const rescaleAction = (action: CuaAction, scaleX: number, scaleY: number): CuaAction => {
  if (scaleX === 1 && scaleY === 1) return action
  const times = (length: number | undefined, factor: number) =>
    length === undefined ? undefined : roundHalfUp(length * factor)
  return onlyGiven({
    ...action,
    x: times(action.x, scaleX),
    y: times(action.y, scaleY),
    scroll_x: times(action.scroll_x, scaleX),
    scroll_y: times(action.scroll_y, scaleY),
    path: action.path?.map((point) => ({
      ...point,
      x: roundHalfUp(point.x * scaleX),
      y: roundHalfUp(point.y * scaleY),
    })),
  })
}
export const rescaleResponse = (reply: NormalizedResponse, scaleX: number, scaleY: number) =>
  withActions(reply, (action) => rescaleAction(action, scaleX, scaleY))

/** The reply with each of its actions changed. */
export const withActions = (
  reply: NormalizedResponse,
  change: (action: CuaAction) => CuaAction,
): NormalizedResponse => {
  const { computerCall } = reply
  if (!computerCall) return reply
  return { ...reply, computerCall: { ...computerCall, actions: computerCall.actions.map(change) } }
}
