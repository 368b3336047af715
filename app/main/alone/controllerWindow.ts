import { restoreControllerAfterRun as restoreWindow } from '../shell/bringToFront'
import type { activate, macActivateBundle } from './windowOperations'

export { showMainWindow } from '../shell/bringToFront'

type RunEnd = Omit<Parameters<typeof restoreWindow>[0], 'windowManager'> & {
  /** The operations that scripts call, or others in their place. */
  windowManager: { activate: typeof activate; macActivateBundle: typeof macActivateBundle }
}

/** To be called when a run has stopped driving. Whatever fails is only logged. */
export const restoreControllerAfterRun = ({ windowManager, ...end }: RunEnd) =>
  restoreWindow({
    ...end,
    windowManager: {
      activate: async ({ id }) => windowManager.activate(end.pid, { hwnd: id }),
      macActivateBundle: async (path) => windowManager.macActivateBundle(path),
    },
  })
