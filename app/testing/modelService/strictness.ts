import { isRecord } from '../../shared/isRecord'
import { type Json, partsOf } from './request'

const PICTURE = /^data:image\/(?:png|jpeg|webp|gif);base64,./
const MAX_CACHE_MARKS = 4

/** What of a request's form each service refuses, before it looks at the conversation. */
export const wrongForm = (path: string, body: Json, messages: Json[]) => {
  const parts = messages.flatMap(partsOf)
  const all = [...parts, ...parts.flatMap(({ content, output }) => recordsIn(content ?? output))]
  const rules = path.endsWith('/messages') ? MESSAGES_RULES : OPENAI_RULES
  const request = { body, messages, parts, all }
  return [...rules, ...TOOL_RULES].find(([, isBroken]) => isBroken(request))?.[0] ?? null
}
type Request = {
  body: Json
  messages: Json[]
  parts: Json[]
  /** The parts, and what the answers to calls hold. */
  all: Json[]
}
type Rule = [refusal: string, isBroken: (request: Request) => boolean]

const recordsIn = (value: unknown) => [value].flat().filter(isRecord)
const has = (parts: Json[], type: string) => parts.some((part) => part.type === type)
const hasTwice = (names: unknown[]) => new Set(names).size < names.length

const OPENAI_RULES: Rule[] = [
  [
    'A picture has no data',
    ({ all }) =>
      all
        .flatMap(({ image_url: url }) => (isRecord(url) ? url.url : (url ?? [])))
        .some((url) => !PICTURE.test(String(url))),
  ],
  [
    'The output of a function is no text',
    ({ parts }) =>
      parts.some(
        ({ type, output }) => type === 'function_call_output' && typeof output !== 'string',
      ),
  ],
]
const MESSAGES_RULES: Rule[] = [
  [
    'A text is blank',
    ({ all }) => all.some(({ type, text }) => type === 'text' && !isWritten(text)),
  ],
  [
    'The answers to tool uses come first',
    ({ messages }) =>
      messages.some((message) => {
        const areAnswers = partsOf(message).map(({ type }) => type === 'tool_result')
        return (
          areAnswers.lastIndexOf(true) > areAnswers.indexOf(false) && areAnswers.includes(false)
        )
      }),
  ],
  [
    'An error is told in words alone',
    ({ parts }) =>
      parts.some(({ is_error, content }) => is_error && has(recordsIn(content), 'image')),
  ],
  [
    'Two tool uses have the same id',
    ({ parts }) => hasTwice(parts.flatMap(({ type, id }) => (type === 'tool_use' ? id : []))),
  ],
  [
    'There are too many marks for the cache',
    ({ body, all }) =>
      [...all, ...recordsIn(body.system), ...recordsIn(body.tools)].filter(
        ({ cache_control }) => cache_control,
      ).length > MAX_CACHE_MARKS,
  ],
]
const isWritten = (text: unknown) => typeof text === 'string' && text.trim() !== ''

const toolsOf = ({ tools }: Json) =>
  recordsIn(tools).map((tool) => (isRecord(tool.function) ? tool.function : tool))
const TOOL_RULES: Rule[] = [
  [
    'Two tools have the same name',
    ({ body }) => hasTwice(toolsOf(body).flatMap(({ name }) => name ?? [])),
  ],
  [
    'A strict tool leaves open what it takes',
    ({ body }) =>
      toolsOf(body).some(
        ({ strict, parameters, input_schema }) => strict && isOpen(parameters ?? input_schema),
      ),
  ],
]
/** Whether some object in a schema may leave out a property, or have another one. */
const isOpen = (schema: unknown): boolean => {
  if (Array.isArray(schema)) return schema.some(isOpen)
  if (!isRecord(schema)) return false
  const { properties, required, additionalProperties } = schema
  if (!isRecord(properties)) return Object.values(schema).some(isOpen)
  const isLoose = Object.keys(properties).some((name) => ![required].flat().includes(name))
  return isLoose || additionalProperties !== false || Object.values(properties).some(isOpen)
}
