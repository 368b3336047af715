import { isRecord } from '../../shared/isRecord'
import { contentOf, type Json, partsOf, type ReceivedRequest } from './request'
import { wrongForm } from './strictness'
import { isHistoryChanged } from './thoughts'

/** The form in which each call wants its answer, by the call's id. */
export type OpenCalls = Map<string, string>

const ANSWERS: Record<string, string> = {
  function_call: 'function_call_output',
  computer_call: 'computer_call_output',
  tool_use: 'tool_result',
}

/** The Messages interface takes no longer picture, counted as base64 text. */
const MAX_PICTURE_CHARS = 5 * 1024 * 1024

/** These models call functions in OpenAI's older interface only when they do not reason. */
const SILENT_CALLERS = /^gpt-(5\.6|6)/
/** A model that was switched off, though it is still the default for click targets. */
const SWITCHED_OFF = 'gpt-5'

export const isSwitchedOff = ({ path, body }: Pick<ReceivedRequest, 'path' | 'body'>) =>
  path.endsWith('/chat/completions') && body.model === SWITCHED_OFF

/** Why the real services would refuse a request. `earlierCalls` are those of the reply that it continues. */
export const whyRefused = (
  { path, body }: Pick<ReceivedRequest, 'path' | 'body'>,
  earlierCalls?: OpenCalls,
) => {
  const messages = [body.messages ?? body.input].flat().filter(isRecord)
  const parts = messages.flatMap(partsOf)
  const has = (type: string) => parts.some((part) => part.type === type)

  // A model in JSON mode that was not told of JSON may never end its answer.
  if (isJsonMode(body) && !/json/i.test(contentOf(body.messages ?? body.input).join('\n'))) {
    return 'In JSON mode the messages must contain the word "json"'
  }
  if (messages.some(({ content }) => Array.isArray(content) && content.length === 0)) {
    return 'A message has no content'
  }
  if (body.previous_response_id && has('input_image')) {
    return 'Only the opening message may hold a picture'
  }
  const isLarge = ({ length }: string) => length > MAX_PICTURE_CHARS
  if (path.endsWith('/messages') && contentOf(messages).some(isLarge)) {
    return 'A picture has more than 5 MB'
  }
  if (path.endsWith('/chat/completions')) {
    const { model, temperature, tools, reasoning_effort } = body
    if (/^gpt-6/.test(String(model)) && temperature !== undefined) {
      return "Unsupported value: 'temperature'"
    }
    if (SILENT_CALLERS.test(String(model)) && tools && reasoning_effort !== 'none') {
      return `Function tools with reasoning_effort are not supported for ${model}`
    }
  }
  if (path.startsWith('/meta/')) {
    if (body.truncation) return 'This account has no truncation'
    if (body.tool_choice) return 'The model always chooses its tools itself'
    if (has('computer_call')) return 'Only the model may call the computer'
  }
  return (
    wrongForm(path, body, messages) ??
    wrongReply(messages) ??
    (earlierCalls ? wrongAnswers(messages, earlierCalls) : null)
  )
}
const isJsonMode = ({ response_format, text }: Json) =>
  JSON.stringify([response_format, text]).includes('"json_object"')

/** The Messages interface is sent its own replies, and does not take back all that it wrote. */
const wrongReply = (messages: Json[]) => {
  const replies = messages.filter(({ role }) => role === 'assistant').map(partsOf)
  const has = (isWrong: (part: Json) => boolean) => replies.flat().some(isWrong)
  if (has(({ type, input }) => type === 'tool_use' && !isRecord(input))) {
    return 'The input of a tool use is no object'
  }
  if (replies.some((parts) => parts.at(-1)?.type === 'thinking')) return 'A reply ends in a thought'
  return isHistoryChanged(messages) ? 'What came before a thought has changed' : null
}

/** Each call is answered before the model's next words, in its own form, and nothing else is answered. */
const wrongAnswers = (messages: Json[], earlierCalls: OpenCalls) => {
  const open = new Map(earlierCalls)
  for (const message of messages) {
    if (message.role === 'assistant' && open.size) break
    const parts = partsOf(message)
    for (const part of parts) {
      if (!isAnswer(part)) continue
      const id = callId(part)
      if (open.get(id) !== form(part.type, part)) return `There is no call for this answer: ${id}`
      open.delete(id)
    }
    for (const [id, answer] of callsIn(parts)) open.set(id, answer)
  }
  return open.size ? `No answer was given to ${[...open.keys()].join(', ')}` : null
}

export const callsIn = (parts: unknown[]): OpenCalls =>
  new Map(
    parts.filter(isRecord).flatMap((part) => {
      const answer = ANSWERS[String(part.type)]
      return answer ? [[callId(part), form(answer, part)]] : []
    }),
  )
const isAnswer = ({ type }: Json) => Object.values(ANSWERS).includes(String(type))
const callId = ({ call_id, tool_use_id, id }: Json) => String(call_id ?? tool_use_id ?? id)
/** The form has the number of the provider's doubts in it, since the answer must acknowledge each. */
const form = (type: unknown, { toolset_name, ...part }: Json) => {
  const checks = [part.pending_safety_checks ?? part.acknowledged_safety_checks ?? []].flat()
  return [type, toolset_name ?? '', checks.length].join(' ')
}
