import { oneLine } from '../../../shared/oneLine'
import { detectExplicitSurface, isOnDesktop, saysOnDesktop } from './clickSurface'
import { isMenuBarLabel, namesControl } from './controls'
import { namesFile, withoutSites } from './fileNames'
import { actsOf, goalAbout, holdsName, mayBeButton } from './goalAbout'

/**
 * Whether the target takes a double click. What a model says of that is often wrong, and counts only where the target
 * may be a button as well: a second press would order twice.
 */
export const goalRequiresDoubleClick = (
  userGoal?: string | null,
  target?: string | null,
  saysDouble = true,
) => {
  const name = oneLine(target)
  const goal = goalAbout(name, userGoal)
  const both = `${name}, ${goal}`
  if (asksForDoubleClick(both)) return true
  // Applications start at one click.
  if (detectExplicitSurface(both)) return false
  if (saysOnDesktop(name)) return true
  if (namesControl(both) || isMenuBarLabel(name) || !/\bopen\b/i.test(goal)) return false
  if (!saysDouble && mayBeButton(goal, name)) return false
  if (namesFile(name)) return true
  return isItemOf(goal, name) || isOnDesktop(name, goal)
}

export const asksForDoubleClick = (text: string) => /\bdouble[- ]?click\b/i.test(text)

/**
 * Whether a goal names the target among what is opened from a folder. "Open the invoice document and pay it" does not
 * name the button "Pay invoice" so, and a second press would pay twice.
 */
const isItemOf = (goal: string, name: string) =>
  actsOf(goal).some((act) => namesFile(withoutSites(act)) && (name === '' || holdsName(act, name)))
