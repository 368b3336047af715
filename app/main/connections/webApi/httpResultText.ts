import { isAccepted } from '../../account/serviceCall'
import { maskAnswer } from '../../platform/keysInTexts'
import { answerText, notCompleted } from '../forModels/answerText'
import type { HttpOutcome } from './sendHttp'

/** What a model is told of a call that was sent with these keys. */
export const httpResultText = (label: string, outcome: HttpOutcome, keys: string[] = []) => {
  if (!outcome.ok) return notCompleted(label, maskAnswer(outcome.error, keys))
  const { status, beside, bytes } = outcome
  const lead = isAccepted(outcome)
    ? `${label} answered HTTP ${status}.`
    : `Error: ${label} answered HTTP ${status} - the call did not succeed. Fix the inputs and call again, or do this step on screen.`
  // First, since a long answer is cut.
  const text = beside ? `${beside}\n${outcome.text}` : outcome.text
  return answerText({ lead, text, keys, bytes })
}
