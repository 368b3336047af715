import type { CuaAction } from '../../../modelAccess/interfaces/cuaAction'
import type { FunctionCall } from '../../../modelAccess/interfaces/responsesReply'
import type { Debug } from '../../../state/debugLog'
import type { CallNews } from '../model/talk'
import type { StuckReason } from '../segmentResult'
import { actionSignature, createOscillationDetector, readingDirection } from './oscillation'

/** How many screens in a row the model's actions may leave unchanged. */
export const STALL_LIMIT = 3
/** How often in a row a model may make the same calls, and hear the same. */
const SAME_CALLS_LIMIT = 6
/** After how many such calls the model is told to try something else. */
const SAME_CALLS_NUDGE = 3

const REPEATING =
  'You appear to be repeating the same actions without making progress. Do not repeat that action again - state what is blocking you, then try a clearly different approach (a different control, a different route, or a keyboard alternative).'

export type WatchedBatch = {
  /** The actions as the model sent them. */
  actions: CuaAction[]
  /** Whether the batch should have changed the screen, so that it counts if the screen stays the same. */
  mayStall: boolean
}
export type WatchedCalls = {
  made: FunctionCall[]
  /** One of the calls has worked, and shows on the screen. */
  mayHaveChanged: boolean
}
type Verdict = { exit?: StuckReason; note?: string }
export type StuckWatch = ReturnType<typeof createStuckWatch>

/** Notices a run that gets nowhere, by its actions and by the screens after them. */
export const createStuckWatch = ({ debug }: { debug: Debug }) => {
  const oscillation = createOscillationDetector()
  let lastDirection: string | null = null
  let unchanged = 0
  let lastCalls = ''
  let sameCalls = 0

  /** Why the run must not go on like this, or what the model is to be told. */
  const judge = (
    { actions, mayStall }: WatchedBatch,
    activeApp: string | null,
    isUnchanged: boolean,
  ): Verdict => {
    lastCalls = ''
    // A long page is read by scrolling on and on. Up and down again is no reading.
    const direction = readingDirection(actions)
    if (direction && direction === lastDirection && !isUnchanged) oscillation.forget()
    lastDirection = direction ?? lastDirection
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

  /** Judges a reply that only calls functions, many of which leave the screen as it is. */
  const judgeCalls = (
    { made, mayHaveChanged }: WatchedCalls,
    news: CallNews[],
    isUnchanged: boolean,
  ): Verdict => {
    // Seven windows are minimized by seven equal calls.
    if (mayHaveChanged && !isUnchanged) {
      lastCalls = ''
      return {}
    }
    const calls = made.map(({ name, arguments: args }) => [name, args])
    const signature = JSON.stringify([calls, news.map(({ output }) => output)])
    sameCalls = signature === lastCalls ? sameCalls + 1 : 1
    lastCalls = signature
    if (sameCalls === SAME_CALLS_LIMIT) return { exit: 'oscillating' }
    return sameCalls === SAME_CALLS_NUDGE ? { note: REPEATING } : {}
  }
  return { judge, judgeCalls }
}
