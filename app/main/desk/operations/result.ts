import type { OperationResult } from '../../runParts/desk'
import type { ScreenshotGeometry } from '../../screen/screenshotGeometry'
import type { ForegroundVerdict } from './checks/verifyForegroundApp'

/** An operation's result, with what the next action of its batch has to know. */
export type ApprovedActionResult = OperationResult & {
  /** The screenshot to which the positions referred. */
  geometry?: ScreenshotGeometry | null
  /** What was to be clicked. */
  target?: string
}

/** Whether the application that should be in front is. `matched` is null when nobody could tell. */
export type LaunchVerdict = Pick<ForegroundVerdict, 'method' | 'matched'> & {
  frontmostApp: string | null
  /** The window of a launched application was on another display. */
  moved?: boolean
}
