import type { ScreenshotGeometry } from '../../screen/coordinates'
import type { ForegroundVerdict } from '../../screenPointer/verifyForegroundApp'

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
}
export type Failed = {
  ok: false
  error: string
  /** There is no application of that name. */
  notFound?: boolean
}

/** Whether an application is in front that should be. Null when nobody could tell. */
export type LaunchVerdict = {
  matched: boolean | null
  frontmostApp: string | null
  method: ForegroundVerdict['method']
  /** Its window was on another display. */
  moved: boolean
}
