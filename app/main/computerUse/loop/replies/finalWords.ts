import type { NormalizedResponse } from '../../../modelAccess/interfaces/responsesReply'
import { argumentsOf, textArgument } from '../../tools/toolCall'

/** Calls that only note or tell something. Whatever else a model calls, it is still at work. */
const NOTING = ['markStepDone', 'tellUser', 'rememberFact']

/** As many letters as "All steps are complete." has, which tells no answer. */
const MERE_END_LETTERS = 30
/** A Chinese letter says as much as three Latin ones. */
const lettersIn = (text: string) => text.replace(/\p{sc=Han}/gu, 'abc').length
/** Whether a last word seems to leave out what was said before it. A longer one says itself how it went. */
const leavesOut = (message: string, before: string) => {
  if (message.includes(before)) return false
  // An amount or a time was asked for, while the numbers of steps are shorter.
  const figures = before.match(FIGURE) ?? []
  if (figures.some((figure) => !message.includes(figure))) return true
  const isTerse = lettersIn(message) <= Math.max(MERE_END_LETTERS, lettersIn(before) / 2)
  return isTerse && !message.match(FIGURE)
}
const FIGURE = /\d{2,}/g

type Reply = Pick<
  NormalizedResponse,
  'message' | 'besideCalls' | 'computerCall' | 'functionCalls' | 'done' | 'isUnfinished'
>
export type FinalWords = ReturnType<typeof createFinalWords>

/**
 * Keeps what the model has said since it last did something. Many models give their answer beside the mark of the last
 * step, and then end without a word, or with a mere "Done."
 */
export const createFinalWords = () => {
  let said: string[] = []
  /** What the user may not have read, since it stood in or beside calls. */
  let unread = ''
  let shown = ''

  const hear = ({ message, besideCalls = '', computerCall, functionCalls, done }: Reply) => {
    if (computerCall || functionCalls.some(({ name }) => !NOTING.includes(name))) {
      said = []
      unread = ''
      shown = ''
      return
    }
    const told = functionCalls.map((call) => textArgument(argumentsOf(call).text)).filter(Boolean)
    said.push(...[message || besideCalls, ...told].filter(Boolean))
    // Beside a message to the user, models only say that they will send it. One that comes too soon is not sent.
    unread = told.at(-1) ?? (done || message ? '' : besideCalls || unread)
  }
  return {
    /** Takes the words of a reply, and answers what the user should read now. */
    take: (reply: Reply) => {
      const { message, done, isUnfinished } = reply
      const leftOut = done && leavesOut(message, unread) ? unread : ''
      if (!isUnfinished) hear(reply)
      // The user may have asked something since, and a model that has nothing left to do says the same again.
      const isRepeated = message === shown
      shown = message || shown
      return [leftOut, isRepeated ? '' : message].filter(Boolean)
    },
    read: () => said.join('\n'),
  }
}
