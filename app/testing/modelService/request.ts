import type { IncomingHttpHeaders, IncomingMessage } from 'node:http'
import { asRecord, isRecord } from '../../shared/isRecord'

export type Json = Record<string, unknown>

/** A request to a model as a script or a test looks at it, whatever the shape it came in. */
export type ReceivedRequest = {
  path: string
  headers: IncomingHttpHeaders
  body: Json
  system: string
  /** All that the model was told since its last answer. */
  text: string
  /** The pictures that the model was sent since then, as data URLs. */
  images: string[]
  /** The newest of them. */
  image: string | null
  /** What the model was told of its calls, by their ids: nothing where a picture alone is the answer. */
  answers: Record<string, string>
}

export const readRequest = (
  { url: path = '', headers }: Pick<IncomingMessage, 'url' | 'headers'>,
  json: unknown,
): ReceivedRequest => {
  const body = asRecord(json)
  const messages = [body.messages ?? body.input].flat().filter(isRecord)
  const isSystem = ({ role }: Json) => role === 'system'
  const lastAnswer = messages.findLastIndex(({ role }) => role === 'assistant')
  const news = messages.slice(lastAnswer + 1).filter((message) => !isSystem(message))
  const images = contentOf(news).filter(isPicture)
  const system = [body.system, body.instructions, messages.filter(isSystem)]
  return {
    path,
    headers,
    body,
    system: contentOf(system).join('\n'),
    text: wordsOf(news),
    images,
    image: images.at(-1) ?? null,
    answers: Object.fromEntries(
      news.flatMap(partsOf).flatMap((part) => {
        const id = part.tool_use_id ?? (part.output && part.call_id)
        return id ? [[id, wordsOf(part)]] : []
      }),
    ),
  }
}

/** The texts and pictures in a message. Each shape nests them under names of its own. */
export const contentOf = (part: unknown): string[] => {
  if (typeof part === 'string') return [part]
  if (Array.isArray(part)) return part.flatMap(contentOf)
  if (!isRecord(part)) return []
  if (part.type === 'base64') return [`data:${part.media_type};base64,${part.data}`]
  return contentOf(
    part.content ?? part.output ?? part.text ?? part.source ?? part.image_url ?? part.url,
  )
}
const wordsOf = (part: unknown) =>
  contentOf(part)
    .filter((content) => !isPicture(content))
    .join('\n')
const isPicture = (part: string) => part.startsWith('data:image/')

/** What a message holds, or the item itself where the shape has no message around it. */
export const partsOf = (message: Json) => [message.content ?? message].flat().filter(isRecord)
