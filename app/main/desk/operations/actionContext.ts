import type { DisplayCalibration } from '../../../shared/records/displayCalibration'
import type { SettingsState } from '../../../shared/records/settings'
import type { ScreenshotGeometry } from '../../screen/screenshotGeometry'

/** What it takes to act on a chat's newest screenshot. To `calibrate` may move the user's pointer. */
export type PrepareActionContext = (
  conversationId: string,
  options: { calibrate: boolean },
) => Promise<ActionContext | { ok: false; error: string }>
type ActionContext = {
  ok: true
  geometry: ScreenshotGeometry
  calibration: DisplayCalibration | null
  settingsState: SettingsState
  apiKey: string
}
