import type {
  ReasoningEffort,
  ResponseFormatJSONObject,
  ResponseFormatJSONSchema,
} from 'openai/resources/shared'
import type { ModelUsage } from '../../shared/records/modelUsage'
import { withoutLogin } from '../platform/webRequest'
import type { Debug } from '../state/debugLog'
import { looksLikeSecret } from '../state/secretPatterns'
import type { PostModelRequest } from './modelRequest'

const RAW_CHARS = 600

/** What each adapter puts into the shape of its provider. */
export type TextRequest = {
  apiKey: string
  baseUrl: string
  model: string
  system: string
  userText: string
  /** A screenshot. */
  imageDataUrl?: string | null
  /** The run's total, which grows by what the reply used. */
  usageSink?: ModelUsage
  debug?: Debug
  /** The first part of the log's tags. */
  debugTag?: string
}
/** What each adapter is made with. */
export type AdapterDependencies = { postModelRequest: PostModelRequest }
export type ResponseFormat = ResponseFormatJSONObject | ResponseFormatJSONSchema
export type { ReasoningEffort }

/** The log tells the sizes of what is sent, never the text or the picture. */
export const logRequest = (request: TextRequest, provider: string, url: string) => {
  const { debug, debugTag = 'model', model, system, userText, imageDataUrl } = request
  debug?.(`${debugTag}.request`, {
    provider,
    model,
    url: withoutLogin(url),
    systemChars: system.length,
    userChars: userText.length,
    image: imageSummary(imageDataUrl),
  })
}

type Answer = { provider: string; status: number; text: string; usage: ModelUsage | null }

export const logReply = (request: TextRequest, { provider, status, text, usage }: Answer) => {
  const { debug, debugTag = 'model', model } = request
  // The switch is for developers. The reply may quote a password that the model saw on the screen.
  const showsText = process.env.DEBUG_HOMING && !looksLikeSecret(text)
  debug?.(`${debugTag}.responseOk`, {
    provider,
    model,
    status,
    responseChars: text.length,
    usage,
    ...(showsText && { raw: text.slice(0, RAW_CHARS) }),
  })
}

/** A picture as the log describes it. */
export const imageSummary = (imageDataUrl: unknown) => {
  if (typeof imageDataUrl !== 'string' || !imageDataUrl.startsWith('data:')) {
    return { present: false }
  }
  const [head, mediaType] = /^data:(.+?);base64,/.exec(imageDataUrl) ?? []
  if (!head) return { present: true, kind: 'unknown' }
  const base64Chars = imageDataUrl.length - head.length
  return { present: true, mediaType, base64Chars, approxBytes: Math.round((base64Chars * 3) / 4) }
}
