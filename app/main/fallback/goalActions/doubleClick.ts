import { oneLine } from '../../../shared/oneLine'
import { detectExplicitSurface, isOnDesktop, saysOnDesktop } from './clickSurface'
import { isMenuBarLabel, namesControl } from './controls'
import { namesFile } from './fileNames'
import { goalAbout, sharesWord } from './goalAbout'

/** Whether the target takes a double click. What a model says of that is often wrong. */
export const goalRequiresDoubleClick = (userGoal: string, target = '') => {
  const name = oneLine(target)
  const goal = goalAbout(name, userGoal)
  const both = `${name}, ${goal}`
  if (/\bdouble[- ]?click\b/i.test(both)) return true
  // Applications start at one click.
  if (detectExplicitSurface(both)) return false
  if (saysOnDesktop(name)) return true
  if (namesControl(both) || isMenuBarLabel(name) || !/\bopen\b/i.test(goal)) return false
  // "OK" is pressed once, though the goal is to open a file.
  const isMeant = name === '' || sharesWord(goal, name)
  return namesFile(name) || (isMeant && namesFile(goal)) || isOnDesktop(name, goal)
}
