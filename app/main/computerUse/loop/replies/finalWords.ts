import { joinGiven } from '../../../../shared/joinGiven'
import type { NormalizedResponse } from '../../../modelAccess/interfaces/responsesReply'
import { argumentsOf, textArgument } from '../../tools/toolCall'

/** Calls that only note or tell something. Whatever else a model calls, it is still at work. */
const NOTING = ['markStepDone', 'tellUser', 'rememberFact']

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
  let unread = ''
  let shown = ''

  const hear = (reply: Reply) => {
    const { message, besideCalls = '', computerCall, functionCalls, done, isUnfinished } = reply
    if (isUnfinished) return message
    if (computerCall || functionCalls.some(({ name }) => !NOTING.includes(name))) {
      said = []
      unread = ''
      shown = ''
      return message
    }
    const told = functionCalls.map((call) => textArgument(argumentsOf(call).text))
    said.push(...[message || besideCalls, ...told].filter(Boolean))
    // A last word that is shorter leaves something out.
    const leftOut = done && unread.length > message.length ? unread : ''
    unread = done || message ? '' : besideCalls || unread
    return joinGiven([leftOut, message])
  }
  return {
    /** Takes the words of a reply, and answers what the user should read now. */
    take: (reply: Reply) => {
      const words = hear(reply)
      // A model that is sent back to work, and has nothing left to do, often says the same again.
      if (words === shown) return ''
      shown = words || shown
      return words
    },
    read: () => said.join('\n'),
  }
}
