import type { Conversation } from '../../../shared/records/conversation'

/**
 * The last message of a chat, if the program ended before the user had an answer to it, or saw the card that it
 * announces. A plan that still runs or waits is an answer, and so is what the chat has remembered since: the user may
 * have stopped it. What it had remembered before they were asked whether to go on does not count.
 */
export const cutMessage = (
  { messages, memory, plan, askedAt = 0 }: Conversation,
  launchedAt: number,
) => {
  const last = messages.findLast(({ role }) => role !== 'tool')
  if (!last || isOfThisProcess(last.createdAt, launchedAt)) return null
  const isAsked = askedAt >= last.createdAt
  if (last.role === 'assistant' && !isAsked) return null
  const isPlanned = plan !== null && ['running', 'awaiting_approval'].includes(plan.status)
  const isRemembered = memory.some(({ at }) => (isAsked ? at > askedAt : at >= last.createdAt))
  return isPlanned || isRemembered ? null : last
}

/** A time that is still to come was written before the clock was set back. */
const isOfThisProcess = (time: number, launchedAt: number) =>
  time >= launchedAt && time <= Date.now()
