import type { ImageBlockParam, MessageCreateParams } from '@anthropic-ai/sdk/resources/messages'
import { z } from 'zod'
import { expectJson } from './expectJson'
import { type AdapterDependencies, logAnswer, logRequest, type TextRequest } from './textRequest'
import { usageFromAnthropic } from './usageReaders'

const MAX_TOKENS = 1024
const MEDIA_TYPES = ['image/png', 'image/jpeg', 'image/webp', 'image/gif'] as const

type Request = TextRequest & { runId?: string | null; providerLabel?: string }

/** Asks in the Anthropic Messages shape. It has no JSON mode, and its models refuse a temperature. */
export const createLlmAnthropic = ({ postModelRequest }: AdapterDependencies) => {
  const post = expectJson(postModelRequest)

  return async ({ runId, providerLabel = 'Anthropic', ...request }: Request) => {
    const { model, system, userText, imageDataUrl, usageSink, debug, debugTag } = request
    const url = `${request.baseUrl.replace(/\/$/, '')}/v1/messages`
    const headers = {
      'content-type': 'application/json',
      'x-api-key': request.apiKey,
      'anthropic-version': '2023-06-01',
      ...(runId && { 'x-velmo-run-id': runId }),
    }
    const picture = imageDataUrl ? [imageBlock(imageDataUrl)] : []
    const body: MessageCreateParams = {
      model,
      max_tokens: MAX_TOKENS,
      system,
      messages: [{ role: 'user', content: [...picture, { type: 'text', text: userText }] }],
    }
    logRequest(request, 'anthropic', url)
    const { res, json } = await post({ url, headers, body, providerLabel, debug, debugTag })
    // Billed, even if it is of no use.
    const usage = usageFromAnthropic(model, json, res, usageSink)

    const reply = ReplySchema.safeParse(json)
    if (!reply.success) throw new Error('Anthropic: missing content blocks.')
    const text = reply.data.content
      .map((block) => (block.type === 'text' ? block.text : ''))
      .join('')
    if (!text) throw new Error('Anthropic: empty text response.')
    logAnswer(request, { provider: 'anthropic', status: res.status, text, usage })
    return text
  }
}

const ReplySchema = z.object({
  content: z.array(z.object({ type: z.string(), text: z.string().catch('') })),
})

const imageBlock = (dataUrl: string): ImageBlockParam => {
  const mediaType = MEDIA_TYPES.find((type) => dataUrl.startsWith(`data:${type};base64,`))
  if (!mediaType) throw new Error('Anthropic: unsupported screenshot data URL format.')
  const data = dataUrl.slice(dataUrl.indexOf(',') + 1)
  return { type: 'image', source: { type: 'base64', media_type: mediaType, data } }
}
