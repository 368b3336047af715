import type { Point } from '../../platform/desktop'
import type { ScreenshotGeometry } from '../../screen/screenshotGeometry'
import type { ForegroundVerdict } from './checks/verifyForegroundApp'

/** `log` and `error` are for the model. */
export type ApprovedActionResult = Done | Failed
type Done = {
  ok: true
  log: string
  /** What is known of the outcome. */
  verify?: LaunchVerdict | { opened: true; where: string } | null
  /** The browser that has the addresses. */
  focusedApp?: string | null
  /** Of the screenshot that positions referred to. */
  geometry?: ScreenshotGeometry | null
  /** Where a target was clicked, which the next click should know. */
  lastLockedCapture?: Point
  /** Nothing was clicked: this target is where the last click was. */
  noProgress?: true
  target?: string
}
export type Failed = {
  ok: false
  error: string
  /** There is no application of that name. */
  notFound?: boolean
  /** What was to be clicked is not open. */
  absent?: true
}

/** Whether an application is in front that should be. Null when nobody could tell. */
export type LaunchVerdict = {
  matched: boolean | null
  frontmostApp: string | null
  method: ForegroundVerdict['method']
  /** After a launch: its window was on another display. */
  moved?: boolean
}
