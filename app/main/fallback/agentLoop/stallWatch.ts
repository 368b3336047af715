import type { ToolTurn } from '../../modelAccess/toolTurn'
import { isControlTool } from '../tools/mcp'

const STALL_SCREEN_STOP = 6
const STALL_REPEAT_STOP = 4
const STALL_NUDGE = 3

const leavesScreen = (tool: string) => isControlTool(tool) || tool === 'wait'
/** Seven windows are minimized by seven equal calls, and a menu is walked through by equal keys. */
const leadsOn = (tool: string) => ['windowOp', 'keyTap'].includes(tool)
const isRepeatable = (tool: string) => leavesScreen(tool) || tool === 'scroll'

/** Notices a model that gets nowhere: nothing changes on the screen, or it always wants the same. */
export const createStallWatch = () => {
  /** The screen as it was before the last call, if that should have changed it. */
  let screenBefore: string | null = null
  let lastSignature: string | null = null
  let hasLedOn = false
  let screenStall = 0
  let repeatStall = 0
  let isNudged = false

  return {
    look: (screen: string): 'moving' | 'slow' | 'stuck' => {
      if (hasLedOn && screen !== screenBefore) {
        lastSignature = null
        repeatStall = 0
      }
      screenStall = screen === screenBefore ? screenStall + 1 : 0
      if (screenStall === 0 && repeatStall === 0) isNudged = false
      if (screenStall >= STALL_SCREEN_STOP || repeatStall >= STALL_REPEAT_STOP) return 'stuck'
      if (isNudged || Math.max(screenStall, repeatStall) < STALL_NUDGE) return 'moving'
      isNudged = true
      return 'slow'
    },
    noteDecision: (decision: ToolTurn, screen: string) => {
      const { toolCall } = decision
      // Each reply without a call is like the last one, whatever it says.
      const signature = toolCall ? actionSignature(decision) : 'no call'
      repeatStall = signature && signature === lastSignature ? repeatStall + 1 : 0
      lastSignature = signature
      screenBefore = toolCall && !leavesScreen(toolCall.name) ? screen : null
      hasLedOn = toolCall ? leadsOn(toolCall.name) : false
    },
    /** To be called when the same call may be right again. */
    forgetCall: () => {
      lastSignature = null
    },
    counts: () => ({ screenStall, repeatStall }),
  }
}

/** A text that is the same for equal calls. Null without a call, and for what may be done over and over. */
export const actionSignature = ({ toolCall }: Pick<ToolTurn, 'toolCall'>) =>
  toolCall?.name && !isRepeatable(toolCall.name)
    ? `${toolCall.name}:${JSON.stringify(toolCall.args ?? {})}`
    : null
