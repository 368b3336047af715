import type { Conversation } from '../../../shared/records/conversation'

/**
 * What the user has written last, if the program ended before it had answered. A plan that still runs or waits is an
 * answer, and so is what was remembered since: the user may have stopped it.
 */
export const cutGoal = (
  { messages, memory, plan }: Pick<Conversation, 'messages' | 'memory' | 'plan'>,
  launchedAt: number,
) => {
  const last = messages.findLast(({ role }) => role !== 'tool')
  if (last?.role !== 'user' || isOfThisProcess(last.createdAt, launchedAt)) return null
  const isPlanned = plan !== null && ['running', 'awaiting_approval'].includes(plan.status)
  const isRemembered = memory.some(({ at }) => at >= last.createdAt)
  return isPlanned || isRemembered ? null : last.text
}

/** A time that is still to come was written before the clock was set back. */
const isOfThisProcess = (time: number, launchedAt: number) =>
  time >= launchedAt && time <= Date.now()
