import type { ScheduleGate } from '../../../shared/records/schedule'
import { isScreenLocked, type PowerMonitor } from '../../platform/powerMonitor'

const USER_IDLE_THRESHOLD_S = 60

export type Gates = {
  hasWindow: () => boolean
  /** True while a run goes on, and while its card waits. */
  isAgentBusy: () => boolean
  /** True while that card waits for credits. */
  isAwaitingTopUp: () => boolean
  powerMonitor: Pick<PowerMonitor, 'getSystemIdleTime' | 'getSystemIdleState'>
}
type Held = { gate: ScheduleGate | null; idleSeconds: number | null }

/** What keeps a run from beginning by itself now, if anything does. */
export const findGate = ({
  hasWindow,
  isAgentBusy,
  isAwaitingTopUp,
  powerMonitor,
}: Gates): Held => {
  const held = (gate: ScheduleGate) => ({ gate, idleSeconds: null })
  if (!hasWindow()) return held('window-gone')
  if (isAgentBusy()) return held(isAwaitingTopUp() ? 'top-up' : 'agent-busy')
  // On a locked screen a run could only ask for it to be unlocked.
  if (isScreenLocked(powerMonitor)) return held('screen-locked')
  const idleSeconds = powerMonitor.getSystemIdleTime()
  return { gate: idleSeconds < USER_IDLE_THRESHOLD_S ? 'user-active' : null, idleSeconds }
}
