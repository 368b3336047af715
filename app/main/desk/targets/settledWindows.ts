import type { InputController } from '../../input/inputController'
import type { WorkArea } from '../../windows/placement'
import type { WindowInfo } from '../../windows/windowList'
import type { WindowManager } from '../../windows/windowManager'

/** Windows need this long to draw themselves. A picture taken sooner shows controls where they were before. */
const SETTLE_MS = 600

type Dependencies = {
  windowManager: Pick<
    WindowManager,
    'maximizeForegroundApp' | 'revealDesktop' | 'nativeActiveWindow' | 'listOpenWindows'
  >
  workAreas: () => WorkArea
  input: Pick<InputController, 'wait'>
}

export type SettledWindows = {
  maximizeForegroundApp: () => Promise<{ maximized?: boolean }>
  revealDesktop: () => Promise<{ ok: boolean }>
}

/** Arranges windows for the next picture, and answers whether the screen has changed as it should. */
export const createSettledWindows = ({
  windowManager,
  workAreas,
  input,
}: Dependencies): SettledWindows => {
  let placed: WindowInfo | undefined
  const findById = async (id?: number) =>
    (await windowManager.listOpenWindows()).find((window) => window.id === id)

  const maximizeForegroundApp = async () => {
    const active = await windowManager.nativeActiveWindow()
    // Activating the window anew would close what is open in it, such as a menu.
    if (placed && isSamePlace(placed, await findById(active?.id))) return { maximized: true }
    const front = await windowManager.maximizeForegroundApp(workAreas())
    if (!front.ok) return { maximized: false }
    await input.wait(SETTLE_MS)
    placed = front.maximized ? await findById(front.id) : undefined
    return { maximized: front.maximized }
  }
  const revealDesktop = async () => {
    const { ok } = await windowManager.revealDesktop()
    if (ok) await input.wait(SETTLE_MS)
    return { ok }
  }
  return { maximizeForegroundApp, revealDesktop }
}

const isSamePlace = (before: WindowInfo, now?: WindowInfo) =>
  before.id === now?.id && JSON.stringify(before.bounds) === JSON.stringify(now.bounds)
