import { createRunState as createProgramRunState } from '../run/runState'
import type { AppMenu } from '../shell/menu'
import type { OverlayController } from '../shell/overlayWindow/overlayWindow'

type ProgramParts = Parameters<typeof createProgramRunState>[0]
type Parts = Pick<
  ProgramParts,
  'settings' | 'turn' | 'stopHotkey' | 'powerSaveBlocker' | 'debug' | 'stoppedIdle'
> & {
  input: Pick<ProgramParts['input'], 'restoreClipboard'>
  monitor: Pick<ProgramParts['monitor'], 'arm' | 'disarm'>
  /** Ends the request to a model that is under way. */
  stopRun: () => void
  getAppMenu?: () => Pick<AppMenu, 'setRunActive'> | null
  overlay?: Pick<OverlayController, 'setTurnState' | 'bounds'> | null
}

const ignore = () => {}
const no = () => false

/** Knows whether an agent may act on the desktop now, and stops it. A script has no window to write in. */
export const createRunState = ({ monitor, input, stopRun, getAppMenu, overlay, ...parts }: Parts) =>
  createProgramRunState({
    ...parts,
    monitor: { grace: ignore, ...monitor },
    // A script's clipboard may be given back at once.
    input: { restoreClipboard: async () => input.restoreClipboard() },
    runStop: {
      // A second Stop is for requests that still wait, and a script has none.
      stopRun: () => parts.turn.state() !== 'stopped' && stopRun(),
      isRunStopped: no,
    },
    menu: { setRunActive: (isActive) => getAppMenu?.()?.setRunActive(isActive) ?? {} },
    overlay: {
      setTurnState: ignore,
      bounds: () => null,
      ...overlay,
      isOnStop: no,
      awaitSecondPress: ignore,
    },
    writing: { hasJustAsked: no, isWriting: no, isUnfinished: no },
    isSecondPressDue: no,
    onDriveOver: ignore,
  })
