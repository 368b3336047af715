import { joinGiven } from '../../../../shared/joinGiven'
import type { NormalizedResponse } from '../../../modelAccess/interfaces/responsesReply'
import { argumentsOf, textArgument } from '../../tools/toolCall'

/** Calls that only note or tell something. Whatever else a model calls, it is still at work. */
const NOTING = ['markStepDone', 'tellUser', 'rememberFact']

type Reply = Pick<
  NormalizedResponse,
  'message' | 'aside' | 'computerCall' | 'functionCalls' | 'done' | 'isUnfinished'
>
export type FinalWords = ReturnType<typeof createFinalWords>

/**
 * Keeps what the model has said since it last did something. Many models give their answer beside the mark of the last
 * step, and then end without a word, or with a mere "Done."
 */
export const createFinalWords = () => {
  let said: string[] = []
  let unread = ''

  return {
    /** Takes the words of a reply, and answers what the user should read now. */
    take: ({ message, aside = '', computerCall, functionCalls, done, isUnfinished }: Reply) => {
      if (isUnfinished) return message
      if (computerCall || functionCalls.some(({ name }) => !NOTING.includes(name))) {
        said = []
        unread = ''
        return message
      }
      const told = functionCalls.map((call) => textArgument(argumentsOf(call).text))
      said.push(...[message || aside, ...told].filter(Boolean))
      // A last word that is shorter leaves something out.
      const leftOut = done && unread.length > message.length ? unread : ''
      unread = done || message ? '' : aside || unread
      return joinGiven([leftOut, message])
    },
    read: () => said.join('\n'),
  }
}
