import { withoutHiddenTexts } from '../../../../shared/hiddenCharacters'
import type { FunctionCall } from '../../../modelAccess/interfaces/responsesReply'
import { loggedModelText } from '../../../state/secretPatterns'
import { argumentsOf, readArguments } from '../../tools/toolCall'
import type { Drive } from '../drive'
import type { SegmentEnd } from '../segmentResult'
import { type AnswerParts, answerCall } from './answerCall'
import { askedText, type CardParts, pauseOnCard } from './pause'

const MAX_USER_ACTION_CHOICES = 4
const USER_ACTION_CHOICE_MAX_CHARS = 80

/** Asks the user for what only they can do or say. */
export const askForAction = (
  drive: CardParts & Pick<Drive, 'debug'>,
  call: FunctionCall,
): Promise<SegmentEnd> => {
  // Later models read the question with its answer as something that the user has said.
  const given = withoutHiddenTexts(argumentsOf(call))
  const action = askedText(given.action) || 'take over for a moment'
  const choices = userActionChoices(readArguments(given.choices))
  drive.debug('cua.userActionRequested', {
    action: loggedModelText(action),
    choices: choices.length,
  })
  return pauseOnCard(drive, {
    payload: { userActionRequest: { action, ...(choices.length > 0 && { choices }) } },
    label: `Waiting for you: ${action}`,
    record: `Paused for the user to: ${action}`,
    status: `Your turn: ${action}`,
  })
}

/** What the user can answer with one click. */
export const userActionChoices = (given: unknown) => {
  const texts = Array.isArray(given) ? given.filter((choice) => typeof choice === 'string') : []
  const usable = texts
    .map((text) => text.trim())
    .filter((text) => text !== '' && text.length <= USER_ACTION_CHOICE_MAX_CHARS)
  return [...new Set(usable)].slice(0, MAX_USER_ACTION_CHOICES)
}

export const actionDone = (
  drive: AnswerParts & Pick<Drive, 'debug'>,
  action: string,
  userNote?: string,
) => {
  drive.debug('cua.userActionResumed', {
    action: loggedModelText(action),
    withNote: Boolean(userNote),
  })
  const asked = `Earlier in this run you paused and asked the user to: ${action}.`
  answerCall(drive, {
    tool: 'requestUserAction',
    isDeed: true,
    status: 'Continuing…',
    ...(userNote
      ? {
          label: `You answered: ${userNote}`,
          output: `The user replied: ${userNote}\nFollow their reply and carry on from where you left off; do not ask that again.`,
          retold: `${asked} The user replied: ${userNote}\nFollow their reply, continue the plan from where it left off instead of starting over, and do not ask that again.`,
        }
      : {
          label: `You did it: ${action}`,
          output:
            'The user says it is done. Carry on from where you left off, and do not ask for that action again.',
          retold: `${asked} The user confirmed it is done - continue the plan from where it left off instead of starting over, and do not ask for that action again.`,
        }),
  })
}
