import { oneLine } from '../../../shared/oneLine'
import { detectExplicitSurface, isOnDesktop, saysOnDesktop } from './clickSurface'
import { isMenuBarLabel, namesControl } from './controls'
import { namesFile } from './fileNames'
import { goalAbout, holdsName } from './goalAbout'

/** Whether the target takes a double click. What a model says of that is often wrong. */
export const goalRequiresDoubleClick = (userGoal?: string | null, target?: string | null) => {
  const name = oneLine(target)
  const goal = goalAbout(name, userGoal)
  const both = `${name}, ${goal}`
  if (asksForDoubleClick(both)) return true
  // Applications start at one click.
  if (detectExplicitSurface(both)) return false
  if (saysOnDesktop(name)) return true
  if (namesControl(both) || isMenuBarLabel(name) || !/\bopen\b/i.test(goal)) return false
  return namesFile(name) || isItemOf(goal, name) || isOnDesktop(name, goal)
}

export const asksForDoubleClick = (text: string) => /\bdouble[- ]?click\b/i.test(text)

/**
 * Whether a goal names the target among what is opened from a folder. "Open the invoice document and pay it" does not
 * name the button "Pay invoice" so, and a second press would pay twice.
 */
const isItemOf = (goal: string, name: string) =>
  // What follows is done with the item, as in "open report.pdf to print it".
  goal.split(/, |\bto\b/i).some((part) => namesFile(part) && (name === '' || holdsName(part, name)))
