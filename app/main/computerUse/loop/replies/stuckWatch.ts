import type { CuaAction } from '../../../modelAccess/interfaces/cuaAction'
import type { Debug } from '../../../state/debugLog'
import { actionSignature, createOscillationDetector } from '../../oscillation'
import type { StuckReason } from '../segmentResult'

/** Screens in a row that the model's actions have not changed. */
const STALL_LIMIT = 3

const REPEATING =
  'You appear to be repeating the same actions without making progress. Do not repeat that action again - state what is blocking you, then try a clearly different approach (a different control, a different route, or a keyboard alternative).'

export type WatchedBatch = {
  /** As the model sent them. */
  actions: CuaAction[]
  /** It may have changed the screen, so a screen that stays the same counts. */
  mayStall: boolean
}
export type StuckWatch = ReturnType<typeof createStuckWatch>

/** Notices a run that gets nowhere, by its actions and by the screens after them. */
export const createStuckWatch = ({ debug }: { debug: Debug }) => {
  const oscillation = createOscillationDetector()
  let unchanged = 0

  /** Why the run must not go on like this, or what the model is to be told. */
  const judge = (
    { actions, mayStall }: WatchedBatch,
    activeApp: string | null,
    isUnchanged: boolean,
  ): { exit?: StuckReason; note?: string } => {
    const { trip, trips, pattern } = oscillation.record(actionSignature(actions, activeApp))
    if (trip) debug('cua.oscillation', { pattern, trips })
    if (trip && trips > 1) return { exit: 'oscillating' }

    if (!isUnchanged) unchanged = 0
    else if (mayStall) {
      unchanged++
      debug('cua.noProgress', { stallCount: unchanged })
      if (unchanged >= STALL_LIMIT) return { exit: 'stalled' }
    }
    return trip ? { note: REPEATING } : {}
  }
  return { judge }
}
