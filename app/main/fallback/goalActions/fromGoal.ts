import { oneLine } from '../../../shared/oneLine'
import type { InputAction } from '../../input/inputAction'
import { canonicalizeKnownApp, normalizeAimClickTarget } from './aimTarget'
import type { OnPlatform } from './clickSurface'
import { goalRequiresDoubleClick } from './doubleClick'

// These serve a caller who has a goal, and no model that says what to do. The program itself always has one.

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
