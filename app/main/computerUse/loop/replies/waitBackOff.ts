import { type CuaAction, isLook } from '../../../modelAccess/interfaces/cuaAction'
import type { Debug } from '../../../state/debugLog'
import { DEFAULT_WAIT_MS } from './actionMapper'

/** How long a reply that only waits may do so: the first in a row, then the second, and so on. */
export const BACKOFF_MS = [1000, 3000, 5000, 10_000, 20_000, 30_000, 60_000]
/** How long the last of so many such replies in a row may wait. After the last step, no wait gets longer. */
export const backoffMs = (streak: number) =>
  BACKOFF_MS[Math.min(streak, BACKOFF_MS.length) - 1] as number
export const backoffAtTop = (streak: number) => streak >= BACKOFF_MS.length

export type WaitBackOff = ReturnType<typeof createWaitBackOff>

/** Lets a model that only waits look less and less often. */
export const createWaitBackOff = ({ debug }: { debug: Debug }) => {
  let streak = 0

  /**
   * The reply's actions as they are to run. `waitMs` is null unless it only waits. While the waits are short, a
   * screen that stays the same means nothing.
   */
  const size = (actions: CuaAction[]) => {
    const isLookOnly = actions.length > 0 && actions.every(isLook)
    if (!isLookOnly) streak = 0
    if (!isLookOnly || !actions.some(isWait)) return { actions, waitMs: null, mayStall: true }

    streak++
    const waitMs = backoffMs(streak)
    const { askedMs, actions: sized } = sizeWaits(actions, waitMs)
    debug('cua.wait', { askedMs, ms: waitMs, streak })
    return { actions: sized, waitMs, mayStall: backoffAtTop(streak) }
  }
  return {
    size,
    reset: () => {
      streak = 0
    },
  }
}

/** Makes the waits among actions last `totalMs` together. */
export const sizeWaits = (actions: CuaAction[], totalMs: number) => {
  const waits = actions.filter(isWait)
  const eachMs = Math.floor(totalMs / waits.length)
  const lastMs = totalMs - eachMs * (waits.length - 1)
  const last = actions.findLastIndex(isWait)
  const sized = actions.map((action, index) =>
    isWait(action) ? { ...action, ms: index === last ? lastMs : eachMs } : action,
  )
  const askedMs = waits.reduce((sum, { ms }) => sum + (ms || DEFAULT_WAIT_MS), 0)
  return { askedMs, actions: sized }
}
const isWait = ({ type }: CuaAction) => type === 'wait'
