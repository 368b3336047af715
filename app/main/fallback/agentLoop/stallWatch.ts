import type { ToolTurn } from '../../modelAccess/toolTurn'

const STALL_SCREEN_STOP = 6
const STALL_REPEAT_STOP = 4
const STALL_NUDGE = 3
/** These need not change the screen. */
const NON_SCREEN_TOOLS = ['markStepDone', 'reportBlocked', 'wait']
const REPEATABLE_TOOLS = [...NON_SCREEN_TOOLS, 'scroll']

type ToolCall = ToolTurn['toolCall']

/** Notices a model that gets nowhere: nothing changes on the screen, or it always wants the same. */
export const createStallWatch = () => {
  /** The screen as it was before the last call, if that should have changed it. */
  let screenBefore: string | null = null
  let lastSignature: string | null = null
  let screenStall = 0
  let repeatStall = 0
  let isNudged = false

  return {
    look: (screen: string): 'moving' | 'slow' | 'stuck' => {
      screenStall = screen === screenBefore ? screenStall + 1 : 0
      if (screenStall === 0 && repeatStall === 0) isNudged = false
      if (screenStall >= STALL_SCREEN_STOP || repeatStall >= STALL_REPEAT_STOP) return 'stuck'
      if (isNudged || Math.max(screenStall, repeatStall) < STALL_NUDGE) return 'moving'
      isNudged = true
      return 'slow'
    },
    noteCall: (call: ToolCall, screen: string) => {
      const signature = callSignature(call)
      repeatStall = signature && signature === lastSignature ? repeatStall + 1 : 0
      lastSignature = signature
      screenBefore = call && !NON_SCREEN_TOOLS.includes(call.name) ? screen : null
    },
    /** The same call may well be right now. */
    forgetCall: () => {
      lastSignature = null
    },
    counts: () => ({ screenStall, repeatStall }),
  }
}

/**
 * A text that is the same for the same call, and for each reply without one. Null for what may be done over and over.
 */
const callSignature = (call: ToolCall) => {
  if (!call) return 'no call'
  return REPEATABLE_TOOLS.includes(call.name) ? null : `${call.name}:${JSON.stringify(call.args)}`
}
