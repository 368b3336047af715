import type { ServiceFailure } from '../../shared/records/serviceFailure'
import { mayBeDone } from '../platform/webRequest'

type Attempt<Made> = {
  /** Looks at the service for what was made. Null when it is not there, and a failure when nobody can say. */
  find: () => Promise<Made | ServiceFailure | null>
  make: () => Promise<Made | ServiceFailure>
  /** What to answer while the service has yet to review it, and lists it nowhere. */
  underReview?: ServiceFailure
}

/** Whether the service may have done what it was asked for all the same. */
export const isAnswerLost = ({ transport, status }: ServiceFailure) =>
  transport || (status !== undefined && mayBeDone(status))

/**
 * Makes what must not be there twice. The service may have made it although its answer was lost, so whoever asks again
 * for the same has it looked for first.
 */
export const createLostAnswers = () => {
  /** What was asked for, as text. */
  const lost = new Set<string>()

  return {
    isLost: (wanted: string) => lost.has(wanted),
    makeOnce: async <Made extends { ok: true }>(
      wanted: string,
      { find, make, underReview }: Attempt<Made>,
    ): Promise<Made | ServiceFailure> => {
      const isTriedAgain = lost.has(wanted)
      const found = isTriedAgain ? await find() : null
      const answer = found ?? (await make())
      if (answer.ok) lost.delete(wanted)
      else if (isAnswerLost(answer)) lost.add(wanted)
      // Nobody but the first try can have taken the name.
      const isThere = isTriedAgain && !answer.ok && answer.error.endsWith('_name_taken')
      return isThere && underReview ? underReview : answer
    },
  }
}
