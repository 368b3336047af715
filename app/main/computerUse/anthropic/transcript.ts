import type {
  ImageBlockParam,
  TextBlockParam,
  ToolResultBlockParam,
} from '@anthropic-ai/sdk/resources/messages'
import type { AnthropicReply } from './reply'

const KEEP_RECENT_IMAGES = 3
/** Each removal changes what the service has in its cache, so it happens only now and then. */
const PRUNE_CHUNK = 3
const THOUGHTS = ['thinking', 'redacted_thinking']

export type ToolResult = Omit<ToolResultBlockParam, 'content'> & {
  content: string | (TextBlockParam | ImageBlockParam)[]
}
export type UserBlock = TextBlockParam | ImageBlockParam | ToolResult
export type Message =
  { role: 'user'; content: UserBlock[] } | { role: 'assistant'; content: AnthropicReply['content'] }

export const textBlock = (text: string): TextBlockParam => ({ type: 'text', text })
export const textBlocks = (text?: string) => (text ? [textBlock(text)] : [])

/** Whether a message shows this picture, by itself or in the answer to a tool use. */
export const hasImage = (content: UserBlock[], image: ImageBlockParam) =>
  imagesOf(content).includes(image)

/** Without the oldest screenshots, once there are enough of them. */
export const pruneOldScreenshots = (messages: Message[]): Message[] => {
  const images = messages.flatMap(({ role, content }) => (role === 'user' ? imagesOf(content) : []))
  const excess = images.length - KEEP_RECENT_IMAGES
  let toRemove = excess - (excess % PRUNE_CHUNK)
  if (toRemove <= 0) return messages

  const isKept = ({ type }: { type: string }) => type !== 'image' || toRemove-- <= 0
  const prune = (block: UserBlock): UserBlock[] => {
    if (block.type !== 'tool_result' || typeof block.content === 'string') {
      return isKept(block) ? [block] : []
    }
    const content = block.content.filter(isKept)
    return [{ ...block, content: content.length > 0 ? content : '(old screenshot removed)' }]
  }
  // However many pictures the newest message has, the model has yet to see them.
  const newest = messages.at(-1)
  return messages.map((message) =>
    message.role === 'user' && message !== newest
      ? { ...message, content: message.content.flatMap(prune) }
      : message,
  )
}

/** The transcript as it is sent: with a mark up to which the service keeps it for the next request. */
export const setCacheBreakpoint = (transcript: Message[]): Message[] => {
  const messages = transcript.map(withoutRefused).filter(({ content }) => content.length > 0)
  const newest = messages.at(-1)
  const last = newest?.role === 'user' && newest.content.at(-1)
  if (!last) return messages
  const content = newest.content.with(-1, { ...last, cache_control: { type: 'ephemeral' } })
  return messages.with(-1, { role: 'user', content })
}

/** The service refuses parts of its own replies: blank texts, and thoughts that were cut off before any words. */
const withoutRefused = (message: Message): Message => {
  if (message.role === 'user') return message
  const blocks = message.content.filter(({ type, text }) => type !== 'text' || String(text).trim())
  const end = blocks.findLastIndex(({ type }) => !THOUGHTS.includes(type)) + 1
  return { ...message, content: blocks.slice(0, end) }
}

const imagesOf = (content: UserBlock[]) =>
  content.flatMap(partsOf).filter(({ type }) => type === 'image')

const partsOf = (block: UserBlock) => {
  if (block.type !== 'tool_result') return [block]
  return typeof block.content === 'string' ? [] : block.content
}
