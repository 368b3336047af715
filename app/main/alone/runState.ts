import { createRunState as createProgramRunState } from '../run/runState'
import type { AppMenu } from '../shell/menu'
import type { OverlayController } from '../shell/overlayWindow/overlayWindow'

type ProgramParts = Parameters<typeof createProgramRunState>[0]
type Parts = Pick<
  ProgramParts,
  'settings' | 'turn' | 'input' | 'stopHotkey' | 'powerSaveBlocker' | 'debug' | 'stoppedIdle'
> & {
  monitor: Pick<ProgramParts['monitor'], 'arm' | 'disarm'>
  /** Ends the request to a model that is under way. */
  stopRun: () => void
  getAppMenu?: () => Pick<AppMenu, 'setRunActive'> | null
  overlay?: Pick<OverlayController, 'setTurnState' | 'bounds'> | null
}

const ignore = () => {}
const no = () => false

/** Knows whether an agent may act on the desktop now, and stops it. No user writes in a window of a script. */
export const createRunState = ({
  turn,
  monitor,
  input,
  stopRun,
  getAppMenu,
  overlay,
  ...parts
}: Parts) => {
  /** Whose turn it is while a drive begins: a script may give a turn that only notes what it is told. */
  let firstTurn: 'idle' | 'ai' | null = null
  const runState = createProgramRunState({
    ...parts,
    turn: {
      ...turn,
      arm: () => {
        turn.arm()
        firstTurn &&= 'ai'
      },
      state: () => firstTurn ?? turn.state(),
    },
    monitor: { grace: ignore, ...monitor },
    input: { restoreClipboard: async () => input.restoreClipboard() },
    runStop: {
      // Nothing waits in a queue that a second Stop could be for.
      stopRun: () => turn.state() !== 'stopped' && stopRun(),
      isRunStopped: no,
    },
    menu: { setRunActive: (isActive) => getAppMenu?.()?.setRunActive(isActive) ?? {} },
    overlay: { setTurnState: ignore, bounds: () => null, ...overlay, isOnStop: no },
    writing: { hasJustAsked: no, isWriting: no, isUnfinished: no },
    onDriveOver: ignore,
  })
  return {
    ...runState,
    setRunActive: (isActive: boolean) => {
      firstTurn = isActive && !runState.isDriving() ? 'idle' : null
      runState.setRunActive(isActive)
      firstTurn = null
    },
  }
}
