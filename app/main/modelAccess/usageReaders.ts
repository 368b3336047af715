import { z } from 'zod'
import type { ModelUsage } from '../../shared/records/modelUsage'
import { noteUsage, type Tokens } from './pricing'

/** Tells what a reply used, and adds it to a total. Null when the reply does not say. */
const readerOf =
  (schema: z.ZodType<Tokens>) =>
  (model: string, json: unknown, res: Response, sink?: ModelUsage | null) => {
    const { data } = z.object({ usage: schema }).safeParse(json)
    return data ? noteUsage(model, data.usage, res, sink) : null
  }

const Count = z.number().catch(0)

/** This interface does not count what went into the cache. */
export const usageFromChatCompletions = readerOf(
  z
    .object({
      prompt_tokens: Count,
      completion_tokens: Count,
      prompt_tokens_details: z.object({ cached_tokens: Count }).catch({ cached_tokens: 0 }),
    })
    .transform(({ prompt_tokens, completion_tokens: output, prompt_tokens_details }) => {
      const { cached_tokens: cacheRead } = prompt_tokens_details
      return { input: Math.max(0, prompt_tokens - cacheRead), output, cacheRead, cacheWrite: 0 }
    }),
)

/** The input tokens include both those from the cache and those that went into it. */
export const usageFromResponses = readerOf(
  z
    .object({
      input_tokens: Count,
      output_tokens: Count,
      input_tokens_details: z
        .object({ cached_tokens: Count, cache_write_tokens: Count })
        .catch({ cached_tokens: 0, cache_write_tokens: 0 }),
    })
    .transform(({ input_tokens, output_tokens: output, input_tokens_details }) => {
      const { cached_tokens: cacheRead, cache_write_tokens: cacheWrite } = input_tokens_details
      const input = Math.max(0, input_tokens - cacheRead - cacheWrite)
      return { input, output, cacheRead, cacheWrite }
    }),
)

/** The input tokens are counted without those of the cache. */
export const usageFromAnthropic = readerOf(
  z
    .object({
      input_tokens: Count,
      output_tokens: Count,
      cache_read_input_tokens: Count,
      cache_creation_input_tokens: Count,
    })
    .transform((usage) => ({
      input: usage.input_tokens,
      output: usage.output_tokens,
      cacheRead: usage.cache_read_input_tokens,
      cacheWrite: usage.cache_creation_input_tokens,
    })),
)
