import type { Display } from '../platform/desktop'
import { type CaptureParts, createCaptureScreen, type DisplayInfo } from '../screen/captureScreen'

export { attachmentFromImage, prepareCapturedImage } from '../screen/captureScreen'

const loadSystem = async (): Promise<CaptureParts> => {
  if (process.platform !== 'linux') {
    return (await import('../platform/electron/electronPlatform')).platform
  }
  const { nativeImage } = await import('../platform/linux/nativeImage')
  const { screen } = await import('../platform/linux/xlib/screen')
  const { screenshots } = await import('../platform/linux/screenshots/screenshots')
  return { nativeImage, screen, screenshots }
}
const system = await loadSystem()

/** What a script brings in place of the system's own. */
type Overrides = Partial<CaptureParts>
const captureWith = (overrides?: Overrides) => createCaptureScreen({ ...system, ...overrides })

export const describeDisplay = (display: Display) => captureWith().describeDisplay(display)
export const captureDisplayPng = (info: DisplayInfo, overrides?: Overrides) =>
  captureWith(overrides).captureDisplayPng(info)
export const captureDisplay = (info: DisplayInfo, overrides?: Overrides) =>
  captureWith(overrides).captureDisplay(info)
export const probeDisplay = (
  info: DisplayInfo,
  { width, overrides }: { width?: number; overrides?: Overrides } = {},
) => captureWith(overrides).probeDisplay(info, { width })
export const capturePrimaryDisplay = () => captureWith().capturePrimaryDisplay()
export const checkMacPermissions = (platform?: string) =>
  captureWith({ platform }).checkMacPermissions()
