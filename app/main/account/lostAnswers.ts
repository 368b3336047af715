import type { ServiceFailure } from '../../shared/records/serviceFailure'
import { mayBeDone } from '../platform/webRequest'

type Attempt<Made> = {
  /** Looks at the service for what was made. Null when it is not there, and a failure when nobody can say. */
  find: () => Promise<Made | ServiceFailure | null>
  make: () => Promise<Made | ServiceFailure>
  /** What to answer while the service has yet to review it, and lists it nowhere. */
  underReview?: ServiceFailure
}

/** Whether the service may have done what it was asked for, although nobody has heard its answer. */
export const isAnswerLost = ({ transport, status }: ServiceFailure) =>
  transport || (status !== undefined && mayBeDone(status))

/**
 * Has the service make things that must not be there twice. If its answer was lost, it may have made the thing all the
 * same. So when the same is asked for again, that is looked for first.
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
