import type { Plan } from '../../../../shared/records/plan'

/** What must not happen again, as a model is told of it, in the order in which it happened. */
export const deedsOf = ({ steps }: Pick<Plan, 'steps'>) =>
  steps
    .flatMap(({ activities }) => activities)
    .filter(({ isDeed }) => isDeed)
    // The lines speak to the user.
    .map(({ label }) => label.replace(/^You /, 'The user '))

export const deedsText = (deeds: string[]) =>
  deeds.length > 0
    ? `Already done earlier in this run - do not do or ask for any of it again, except to look something up:\n${deeds.map((deed) => `- ${deed}`).join('\n')}`
    : ''
