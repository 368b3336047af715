import { z } from 'zod'
import { CuaActionSchema } from './cuaAction'

/** A reply of a model that may use the computer. */
export type NormalizedResponse = {
  responseId: string | null
  reasoning: string[]
  message: string
  computerCall: ComputerCall | null
  /** The first of them. */
  functionCall: FunctionCall | null
  functionCalls: FunctionCall[]
  /** The model asks for nothing more. */
  done: boolean
  /** As it was received. */
  raw: unknown
}
export type ComputerCall = z.infer<typeof ComputerCallItem>
export type SafetyCheck = z.infer<typeof SafetyCheckSchema>
export type FunctionCall = {
  callId: string
  name: string
  /** JSON text from some services. */
  arguments: string | Record<string, unknown>
  /** How many of the computer call's actions the model wrote before it. */
  beforeAction: number
}

/** What a reply in the Responses shape says and asks for. */
export const normalizeResponse = (raw: unknown): NormalizedResponse => {
  const { id, output } = ReplySchema.parse(raw ?? {})
  const reasoning: string[] = []
  const message: string[] = []
  const functionCalls: FunctionCall[] = []
  let computerCall: ComputerCall | null = null
  for (const item of output ?? []) {
    if (item.type === 'reasoning') reasoning.push(...Texts.parse(item.summary))
    if (item.type === 'message') message.push(...Texts.parse(item.content))
    if (item.type === 'computer_call') computerCall = ComputerCallItem.parse(item)
    if (item.type === 'function_call') {
      const beforeAction = computerCall?.actions.length ?? 0
      functionCalls.push({ ...FunctionCallItem.parse(item), beforeAction })
    }
  }
  return {
    responseId: id ?? null,
    reasoning,
    message: message.join('').trim(),
    computerCall,
    functionCall: functionCalls[0] ?? null,
    functionCalls,
    done: !computerCall && functionCalls.length === 0,
    raw,
  }
}

/** The provider accepted the request, and then could not answer it. */
export const isFailed = (reply: unknown) => ReplySchema.parse(reply).status === 'failed'

/** The provider's input tokens include both those from its cache and those that went into it. */
export const readTokens = (reply: unknown) => {
  const { usage } = ReplySchema.parse(reply)
  if (!usage) return null
  const { cached_tokens: cacheRead, cache_write_tokens: cacheWrite } = usage.input_tokens_details
  const input = Math.max(0, usage.input_tokens - cacheRead - cacheWrite)
  return { input, output: usage.output_tokens, cacheRead, cacheWrite }
}

const Count = z.number().catch(0)
const ReplySchema = z.object({
  id: z.string().nullish(),
  status: z.string().nullish(),
  output: z.array(z.looseObject({ type: z.string() })).nullish(),
  usage: z
    .object({
      input_tokens: Count,
      input_tokens_details: z
        .object({ cached_tokens: Count, cache_write_tokens: Count })
        .catch({ cached_tokens: 0, cache_write_tokens: 0 }),
      output_tokens: Count,
    })
    .nullish(),
})
/** Of the parts of an item, those that have a text. */
const Texts = z
  .array(z.object({ text: z.string() }).catch({ text: '' }))
  .catch([])
  .transform((parts) => parts.flatMap(({ text }) => text || []))

/** Goes back as it came, once the user or their settings have allowed the actions. */
const SafetyCheckSchema = z.looseObject({
  id: z.string(),
  code: z.string().nullish(),
  message: z.string().nullish(),
})
const ComputerCallItem = z
  .object({
    call_id: z.string(),
    actions: z.array(CuaActionSchema).nullish(),
    action: CuaActionSchema.nullish(),
    pending_safety_checks: z.array(SafetyCheckSchema).nullish(),
  })
  .transform(({ call_id, actions, action, pending_safety_checks }) => ({
    callId: call_id,
    actions: actions ?? (action ? [action] : []),
    pendingSafetyChecks: pending_safety_checks ?? [],
  }))
const FunctionCallItem = z
  .object({ call_id: z.string(), name: z.string(), arguments: z.string().catch('') })
  .transform(({ call_id, ...call }) => ({ callId: call_id, ...call }))
