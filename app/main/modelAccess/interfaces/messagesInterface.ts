import type { ImageBlockParam } from '@anthropic-ai/sdk/resources/messages'
import { z } from 'zod'
import { withoutEndSlashes } from '../../../shared/address'
import type { UnfinishedReason } from '../modelErrors'

/** What the hosted service allows at most. The model's thinking counts too, and must not use up the reply. */
export const MAX_TOKENS = 8192
const MEDIA_TYPES = ['image/png', 'image/jpeg', 'image/webp', 'image/gif'] as const

type Access = { baseUrl: string; apiKey: string; runId?: string | null }

/** Where the Anthropic Messages interface is, and who asks there. */
export const messagesEndpoint = ({ baseUrl, apiKey, runId }: Access) => ({
  url: `${withoutEndSlashes(baseUrl)}/v1/messages`,
  headers: {
    'content-type': 'application/json',
    'x-api-key': apiKey,
    'anthropic-version': '2023-06-01',
    ...(runId && { 'x-velmo-run-id': runId }),
  },
})

/** Null when the model has finished the message. */
export const unfinishedMessage = (message: unknown): UnfinishedReason | null => {
  const { stop_reason: code, stop_details: details } = EndSchema.parse(message)
  return !code || FINISHED.includes(code) ? null : { code, refusal: details?.explanation }
}
const FINISHED = ['end_turn', 'stop_sequence', 'tool_use']
const EndSchema = z
  .object({
    stop_reason: z.string().nullish(),
    stop_details: z.object({ explanation: z.string().nullish() }).nullish().catch(null),
  })
  .catch({})

/** A screenshot as this interface takes it. An error begins with the caller's name. */
export const imageBlock = (dataUrl: string, caller = 'Anthropic CU'): ImageBlockParam => {
  const mediaType = MEDIA_TYPES.find((type) => dataUrl.startsWith(`data:${type};base64,`))
  const data = dataUrl.slice(dataUrl.indexOf(',') + 1)
  if (!mediaType || !data) throw new Error(`${caller}: unsupported screenshot data URL format.`)
  return { type: 'image', source: { type: 'base64', media_type: mediaType, data } }
}
