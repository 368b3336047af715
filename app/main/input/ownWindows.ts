import type { Point, Screen } from '../platform/desktop'
import { isInside } from '../platform/isInside'
import { OVERLAY_TITLE } from '../platform/overlayWindows'
import type { Platform } from '../platform/platform'
import { isOwnUninstaller } from '../windows/inputGuards'
import { createWindowList, findWindowAt } from '../windows/windowList'

type Dependencies = Pick<Platform, 'windowList' | 'isOwnProcess'> & {
  platform: string
  screen?: Pick<Screen, 'getAllDisplays'>
}
export type OwnWindows = ReturnType<typeof createOwnWindows>

/**
 * Keeps the agent's input out of this program's own windows, where the user gives it orders: what a page talks a
 * model into must not count as the user's word.
 */
export const createOwnWindows = ({ windowList, isOwnProcess, platform, screen }: Dependencies) => {
  const { listOpenWindows, nativeActiveWindow, isOwnWindow } = createWindowList({
    windowList,
    isOwnProcess,
  })
  const refuse = () => {
    throw new Error(NOT_THERE)
  }
  /** The overlay is left out: it takes no keys, and clicks go through it for as long as the agent may act. */
  const listWindows = async () =>
    (await listOpenWindows()).filter(
      (window) => window.title !== OVERLAY_TITLE || !isOwnWindow(window),
    )
  /** On macOS the menu of the program in front lies along the top of each display. */
  const isInMenuBar = (place: Point) =>
    platform === 'darwin' &&
    (screen?.getAllDisplays() ?? []).some(({ bounds, workArea }) =>
      isInside(place, { ...bounds, height: workArea.y - bounds.y }),
    )

  return {
    assertKeysGoElsewhere: async (key: string, modifiers: string[] = []) => {
      const front = await nativeActiveWindow()
      // An action of the same batch may have started the uninstaller.
      if (isOwnUninstaller(front, platform)) refuse()
      if (!isOwnWindow(front)) return
      if (MENU_CHORDS.some((chord) => chord.key === key && modifiers.includes(chord.modifier)))
        refuse()
      if ((await listWindows()).some((window) => isOwnWindow(window) && window.bounds.width))
        refuse()
    },
    assertClickGoesElsewhere: async (place: Point | null) => {
      if (!place) return
      const window = findWindowAt(await listWindows(), place)
      if (isOwnWindow(window) || isOwnUninstaller(window, platform)) refuse()
      if (isInMenuBar(place) && isOwnWindow(await nativeActiveWindow())) refuse()
    },
  }
}

/**
 * What quits the program on macOS, or leads into its menu, where it can be quit. It stays in front there while its main
 * window is minimized.
 */
const MENU_CHORDS = [
  { key: 'q', modifier: 'command' },
  { key: 'f2', modifier: 'control' },
]

const NOT_THERE =
  "Not done: it would have gone to VelmoLink's own window, which only the user may use. Bring the window you need to the front with focusWindow, and carry on there."
