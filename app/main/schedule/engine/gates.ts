import type { ScheduleGate } from '../../../shared/records/schedule'

const USER_IDLE_THRESHOLD_S = 60

export type Gates = {
  hasWindow: () => boolean
  /** True while a run goes on, and while its card waits. */
  isAgentBusy: () => boolean
  /** True while that card waits for credits. */
  isAwaitingTopUp: () => boolean
  isScreenLocked: () => boolean
  /** For how long the computer has been left alone. */
  getIdleSeconds: () => number
}
type Held = { gate: ScheduleGate | null; idleSeconds: number | null }

/** What keeps a run from beginning by itself now, if anything does. */
export const findGate = ({
  hasWindow,
  isAgentBusy,
  isAwaitingTopUp,
  isScreenLocked,
  getIdleSeconds,
}: Gates): Held => {
  const held = (gate: ScheduleGate) => ({ gate, idleSeconds: null })
  if (!hasWindow()) return held('window-gone')
  if (isAgentBusy()) return held(isAwaitingTopUp() ? 'top-up' : 'agent-busy')
  // On a locked screen a run could only ask for it to be unlocked.
  if (isScreenLocked()) return held('screen-locked')
  const idleSeconds = getIdleSeconds()
  return { gate: idleSeconds < USER_IDLE_THRESHOLD_S ? 'user-active' : null, idleSeconds }
}
