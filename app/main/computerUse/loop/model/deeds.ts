import type { Plan, StepActivity } from '../../../../shared/records/plan'

/** How the lines begin that tell of a connection's call, and of what the user did with their own hands. */
const DEED = /^(API|MCP) · |^You (did it|answered|signed in)\b/

/** What must not happen twice, though the screen may not show it: in the order in which it happened. */
export const deedsOf = ({ steps }: Pick<Plan, 'steps'>) =>
  steps
    .flatMap(({ activities }) => activities)
    .filter(isDeed)
    .map(({ label }) => label.replace(/^You /, 'The user '))

const isDeed = ({ kind, status, label }: StepActivity) =>
  kind !== 'reason' && status === 'done' && DEED.test(label)

export const deedsText = (deeds: string[]) =>
  deeds.length > 0
    ? `Already done earlier in this run - do not do or ask for any of it again, except to look something up:\n${deeds.map((deed) => `- ${deed}`).join('\n')}`
    : ''
