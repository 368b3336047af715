import type { InputAction } from '../input/inputAction'
import type { InputController } from '../input/inputController'
import type { FocusResult } from '../windows/activation'
import type { WorkArea } from '../windows/placement'
import type { WindowManager } from '../windows/windowManager'

/** Until the window has its new size. */
const AFTER_FOCUS_MS = 500

type Dependencies = {
  windowManager: Pick<WindowManager, 'focusWindow' | 'maximizeForegroundApp'>
  workAreas: () => WorkArea
  input: Pick<InputController, 'wait'>
}
type ResolvedBatch =
  /** `notes` tell what is done already, `actions` is left for mouse and keyboard. */
  { ok: true; actions: InputAction[]; notes: string[] } | { ok: false; error: string }

/** Does what a batch holds that mouse and keyboard cannot do. */
export const createResolveInputActions =
  ({ windowManager, workAreas, input }: Dependencies) =>
  async (batch: InputAction[]): Promise<ResolvedBatch> => {
    const actions: InputAction[] = []
    const notes: string[] = []
    for (const action of batch) {
      if (action.type !== 'focusWindow') {
        actions.push(action)
        continue
      }
      const { appOrTitle, afterMs = AFTER_FOCUS_MS } = action
      const focused = await windowManager.focusWindow(appOrTitle)
      if (!focused.ok) return { ok: false, error: focused.error }
      notes.push(focusWindowNote(appOrTitle, focused))
      // The model should see all of it. Without a window, that of another application would come to the front.
      if (!focused.noWindow) await windowManager.maximizeForegroundApp(workAreas())
      await input.wait(afterMs)
    }
    return { ok: true, actions, notes }
  }

const focusWindowNote = (
  appOrTitle: string,
  { frontmostApp, noWindow }: Extract<FocusResult, { ok: true }>,
) => {
  const name = frontmostApp || appOrTitle.trim()
  return noWindow
    ? `${name} is in front but none of its windows is on screen - open one from its menu bar or its Dock icon`
    : `Brought ${name} to the front`
}
