import { z } from 'zod'
import { joinGiven } from '../../../shared/joinGiven'
import { listOf, wholeListOf } from '../../../shared/lists'
import { emptyError, hasRefused, type UnfinishedReason } from '../modelErrors'
import { type CuaAction, CuaActionSchema } from './cuaAction'

/** A reply of a model that may use the computer. */
export type NormalizedResponse = {
  responseId: string | null
  reasoning: string[]
  /** What the model said, or its refusal where it said nothing else. */
  message: string
  /** What it wrote beside its calls, where `message` leaves that out. */
  besideCalls?: string
  computerCall: ComputerCall | null
  /** The first of `functionCalls`. */
  functionCall: FunctionCall | null
  functionCalls: FunctionCall[]
  /** The model asks for nothing more. */
  done: boolean
  /**
   * The reply was cut off, cancelled, or is a refusal: nothing of it may be carried out, and it does not end the
   * run. It is never `done` then.
   */
  isUnfinished: boolean
  /** The model does not want to go on, or its provider does not let it. */
  isRefusal?: true
  /** The reply as it was received. */
  raw: unknown
}
export type ComputerCall = z.infer<typeof ComputerCallItem> & {
  /** Earlier calls of the same reply, whose actions come first. The service wants an answer to each. */
  earlierIds?: string[]
}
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
  const unfinished = unfinishedReply(raw)
  const reasoning: string[] = []
  const message: string[] = []
  const functionCalls: FunctionCall[] = []
  let computerCall: ComputerCall | null = null
  for (const item of output) {
    if (item.type === 'reasoning') reasoning.push(...Texts.parse(item.summary))
    if (item.type === 'message') message.push(Texts.parse(item.content).join(''))
    if (item.type === 'computer_call') {
      computerCall = joinCalls(computerCall, readCall(ComputerCallItem, item))
    }
    if (item.type === 'function_call') {
      const beforeAction = computerCall?.actions.length ?? 0
      functionCalls.push({ ...readCall(FunctionCallItem, item), beforeAction })
    }
  }
  return {
    responseId: id ?? null,
    reasoning,
    message: joinGiven(message, '\n\n').trim() || (unfinished?.refusal ?? ''),
    computerCall,
    functionCall: functionCalls[0] ?? null,
    functionCalls,
    done: !unfinished && !computerCall && functionCalls.length === 0,
    isUnfinished: unfinished !== null,
    ...(hasRefused(unfinished) && { isRefusal: true }),
    raw,
  }
}

/** Most models use the computer once in a reply, with all actions in a list. */
const joinCalls = (earlier: ComputerCall | null, call: ComputerCall): ComputerCall =>
  earlier === null
    ? call
    : {
        ...call,
        actions: [...earlier.actions, ...call.actions],
        pendingSafetyChecks: [...earlier.pendingSafetyChecks, ...call.pendingSafetyChecks],
        earlierIds: [...(earlier.earlierIds ?? []), earlier.callId],
      }

/** A call that cannot be read could be neither carried out nor answered. */
const readCall = <Call>(schema: z.ZodType<Call>, item: unknown) => {
  const { success, data } = schema.safeParse(item)
  if (!success) throw emptyError("The model's reply could not be read. Try again.")
  return data
}

/** Null when the model has finished the reply. */
export const unfinishedReply = (reply: unknown): UnfinishedReason | null => {
  const { status, incomplete_details, output } = ReplySchema.parse(reply ?? {})
  const messages = output.filter(({ type }) => type === 'message')
  const refusal = messages.flatMap(({ content }) => Refusals.parse(content)).join('')
  const hasText = messages.some(({ content }) => Texts.parse(content).length > 0)
  if (refusal && !hasText) return { code: 'refusal', refusal }
  if (!status || status === 'completed') return null
  return { code: incomplete_details?.reason ?? status }
}

/** The provider accepted the request, and then could not answer it. */
export const isFailed = (reply: unknown) => ReplySchema.parse(reply).status === 'failed'

/** What a reply holds in another form counts as left out. */
const ReplySchema = z.object({
  id: z.string().nullish().catch(null),
  status: z.string().nullish().catch(null),
  incomplete_details: z.object({ reason: z.string() }).nullish().catch(null),
  output: listOf(z.looseObject({ type: z.string() })),
})
/** The texts in an item's parts, from those that have this field. */
const partsWith = (field: 'text' | 'refusal') =>
  listOf(z.object({ [field]: z.string() })).transform((parts) =>
    parts.flatMap((part) => part[field] || []),
  )
const Texts = partsWith('text')
const Refusals = partsWith('refusal')

/** A check goes back as it came, once the user or their settings have allowed the actions. */
const SafetyCheckSchema = z.looseObject({
  id: z.string(),
  code: z.string().nullish(),
  message: z.string().nullish(),
})
/** In this interface, each of these actions names a place. A missing one must not pass for the pointer's. */
const withPlace = (action: CuaAction) =>
  ['click', 'double_click', 'move', 'scroll'].includes(action.type)
    ? { x: Number.NaN, y: Number.NaN, ...action }
    : action

/** The JSON text that both of OpenAI's interfaces have here. Some services send a record instead. */
export const CallArguments = z
  .string()
  .or(z.record(z.string(), z.unknown()).transform((args) => JSON.stringify(args)))
  .catch('')

const ComputerCallItem = z
  .object({
    call_id: z.string(),
    actions: z.array(CuaActionSchema).nullish(),
    action: CuaActionSchema.nullish(),
    pending_safety_checks: wholeListOf(SafetyCheckSchema).nullish(),
  })
  .transform(({ call_id, actions, action, pending_safety_checks }) => ({
    callId: call_id,
    actions: (actions ?? (action ? [action] : [])).map(withPlace),
    pendingSafetyChecks: pending_safety_checks ?? [],
  }))
const FunctionCallItem = z
  .object({ call_id: z.string(), name: z.string(), arguments: CallArguments })
  .transform(({ call_id, ...call }) => ({ callId: call_id, ...call }))
