import type { IncomingHttpHeaders, IncomingMessage } from 'node:http'

type Json = Record<string, unknown>

/** A request to a model as a script or a test looks at it, whatever the shape it came in. */
export type ReceivedRequest = {
  path: string
  headers: IncomingHttpHeaders
  body: Json
  system: string
  /** All that the model was told since its last answer. */
  text: string
  /** The newest picture among that, as a data URL. */
  image: string | null
}

export const readRequest = (
  { url: path = '', headers }: Pick<IncomingMessage, 'url' | 'headers'>,
  json: unknown,
): ReceivedRequest => {
  const body = isRecord(json) ? json : {}
  const messages = [body.messages ?? body.input].flat().filter(isRecord)
  const isSystem = ({ role }: Json) => role === 'system'
  const lastAnswer = messages.findLastIndex(({ role }) => role === 'assistant')
  const told = contentOf(messages.slice(lastAnswer + 1).filter((message) => !isSystem(message)))
  const system = [body.system, body.instructions, messages.filter(isSystem)]
  return {
    path,
    headers,
    body,
    system: contentOf(system).join('\n'),
    text: told.filter((part) => !isPicture(part)).join('\n'),
    image: told.findLast(isPicture) ?? null,
  }
}

/** The services refuse this, since a model in JSON mode that was not told of JSON may never end its answer. */
export const lacksTheWordJson = ({ messages, input, response_format, text }: Json) =>
  JSON.stringify([response_format, text]).includes('"json_object"') &&
  !/json/i.test(contentOf(messages ?? input).join('\n'))

/** The texts and pictures in a message. Each shape nests them under names of its own. */
const contentOf = (part: unknown): string[] => {
  if (typeof part === 'string') return [part]
  if (Array.isArray(part)) return part.flatMap(contentOf)
  if (!isRecord(part)) return []
  if (part.type === 'base64') return [`data:${part.media_type};base64,${part.data}`]
  return contentOf(
    part.content ?? part.output ?? part.text ?? part.source ?? part.image_url ?? part.url,
  )
}
const isPicture = (part: string) => part.startsWith('data:image/')

const isRecord = (value: unknown): value is Json =>
  typeof value === 'object' && value !== null && !Array.isArray(value)
