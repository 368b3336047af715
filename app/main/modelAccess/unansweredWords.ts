import { joinGiven } from '../../shared/joinGiven'
import { apiFailureOf, isMisconfigured, isTimedOut } from './modelErrors'

/** What the user is told when a model could not be asked, and the run waits for them. */
export const unansweredWords = (error: unknown) => {
  if (isMisconfigured(error)) {
    return `${error.message} I have paused: let me resume once that is right, and I go on from here.`
  }
  // Only the service can say what is wrong with it, or until when it takes no more requests.
  const reason = isTimedOut(error) ? TOO_SLOW : apiFailureOf(error).message
  return joinGiven([UNANSWERED, reason], '\n\n')
}
const TOO_SLOW = 'The model did not answer within two minutes.'
const UNANSWERED =
  'I could not reach the model, so I have paused. Let me resume once it answers again, or you are back online: I go on from here.'
