import { oneLine } from '../../../shared/oneLine'
import { meaningfulTokens } from '../../windows/foregroundCheck'
import { namesFile } from './fileNames'

/** A dot within a name ends nothing, and "and a file" only names one more thing. */
const BETWEEN_PARTS = /[,;\n]|\.(?=\s|$)|\bthen\b|\band\b(?!\s+(?:an?|the|my)\b)/i
const REFERS_BACK = /\b(?:it|them)\b/i

/**
 * What a goal says of one target. "Open report.pdf and send it to Anna" tells of the file that it is opened, but not
 * of the Send button. Without a target it is all that the goal says.
 */
export const goalAbout = (target: string, userGoal?: string | null) => {
  const parts = (userGoal ?? '').split(BETWEEN_PARTS).map(oneLine).filter(Boolean)
  if (parts.length < 2 || !target) return oneLine(userGoal)
  const words = new Set(meaningfulTokens(target))
  let isMeant = false
  const tellsOfTarget = (part: string) => {
    const namesIt = meaningfulTokens(part).some((word) => words.has(word))
    isMeant = namesIt || (isMeant && REFERS_BACK.test(part))
    return isMeant
  }
  return parts.filter(tellsOfTarget).join(', ')
}

/** Whether a text holds the words of a name, one behind the other. */
export const holdsName = (text: string, name: string) => {
  const words = meaningfulTokens(name).join(' ')
  return words !== '' && ` ${meaningfulTokens(text).join(' ')} `.includes(` ${words} `)
}

/** What follows is done with the item, as in "open report.pdf to print it". */
export const actsOf = (goal: string) => goal.split(/, |\bto\b/i)

/**
 * Whether what a goal says of a target may mean a button. "Open the order document and place the order" has both: a
 * document that is opened, and a button that orders.
 */
export const mayBeButton = (goal: string, target: string) =>
  actsOf(goal).some(
    (act) =>
      !/\bopen/i.test(act) &&
      (isDoneBy(act, target) || (!namesFile(act) && holdsName(act, target))),
  )

/** "Sign it" is done by "Sign document". */
const isDoneBy = (act: string, target: string) =>
  REFERS_BACK.test(act) && meaningfulTokens(act)[0] === meaningfulTokens(target)[0]
