import { oneLine } from '../../shared/oneLine'
import { canonicalizeKnownApp, normalizeAimClickTarget } from '../desk/goalActions/aimTarget'
import type { OnPlatform } from '../desk/goalActions/clickSurface'
import { goalRequiresDoubleClick } from '../desk/goalActions/doubleClick'
import type { InputAction } from '../input/inputAction'

// What to do for a goal, where no model says it.

export const userWantsDesktopAction = (userGoal: string) =>
  /\b(?:click|open|launch|press|tap|select|close|type)\b/i.test(userGoal)

/** What the goal names to click, or null. */
export const inferAimClickTarget = (userGoal: string, options?: OnPlatform) => {
  const goal = oneLine(userGoal).replace(/[.!?]$/, '')
  const [, named] =
    /\bclick(?: on)?(?: the)? (.+)/i.exec(goal) ?? /\bopen(?: the)? (.+)/i.exec(goal) ?? []
  if (named) return normalizeAimClickTarget(named, goal, options)
  return canonicalizeKnownApp(goal) ?? null
}

export const defaultAimClickActions = (target: string, userGoal: string): InputAction[] => {
  const isDouble = goalRequiresDoubleClick(userGoal, target)
  return [
    { type: 'aimClick', target, button: 'left', ...(isDouble && { double: true }) },
    { type: 'wait', ms: 800 },
  ]
}
