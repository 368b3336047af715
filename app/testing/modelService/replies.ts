import type { Message } from '@anthropic-ai/sdk/resources/messages'
import type { ChatCompletion } from 'openai/resources/chat/completions'
import type {
  Response,
  ResponseComputerToolCall,
  ResponseOutputMessage,
} from 'openai/resources/responses/responses'
import type { ModelUsage } from '../../shared/records/modelUsage'
import { type ModelAction, toolsetCall } from './computerActions'

/** What the model says. Each writer puts it into the shape that one interface answers in. */
export type Reply = {
  id: string
  model: string
  text: string
  refusal: string | null
  isCutOff: boolean
  actions: ModelAction[]
  safetyChecks: ResponseComputerToolCall.PendingSafetyCheck[]
  calls: { id: string; name: string; args: unknown; toolset?: string }[]
  /** The calls come before the actions. */
  callsFirst: boolean
  usage: Pick<ModelUsage, 'input' | 'output' | 'cacheRead' | 'cacheWrite'>
}

export const writeChatCompletion = (reply: Reply): ChatCompletion => {
  const { id, model, text, refusal, isCutOff, calls, usage } = reply
  const promptTokens = usage.input + usage.cacheRead + usage.cacheWrite
  const toolCalls = calls.map(({ id, name, args }) => ({
    id,
    type: 'function' as const,
    function: { name, arguments: asText(args) },
  }))
  const end = calls.length ? 'tool_calls' : 'stop'
  return {
    id,
    object: 'chat.completion',
    created: 0,
    model,
    choices: [
      {
        index: 0,
        finish_reason: isCutOff ? 'length' : end,
        logprobs: null,
        message: {
          role: 'assistant',
          content: text || null,
          refusal,
          ...(calls.length && { tool_calls: toolCalls }),
        },
      },
    ],
    usage: {
      prompt_tokens: promptTokens,
      completion_tokens: usage.output,
      total_tokens: promptTokens + usage.output,
      prompt_tokens_details: { cached_tokens: usage.cacheRead },
    },
  }
}

export const writeMessage = (reply: Reply): Message => {
  const { id, model, text, refusal, actions, calls, callsFirst, usage } = reply
  const computerCalls = actions.map((action, index) => ({
    id: `${id}_action_${index}`,
    ...toolsetCall(action),
    toolset: 'computer',
  }))
  const inOrder = callsFirst ? [...calls, ...computerCalls] : [...computerCalls, ...calls]
  const toolUses = inOrder.map(({ id, name, args, toolset }) => ({
    type: 'tool_use' as const,
    id,
    name,
    input: args,
    caller: { type: 'direct' as const },
    ...(toolset && { toolset_name: toolset }),
  }))
  return {
    id,
    type: 'message',
    role: 'assistant',
    model,
    content: [
      { type: 'thinking', thinking: 'Let me see.', signature: '' },
      ...(text ? [{ type: 'text' as const, text, citations: null }] : []),
      ...toolUses,
    ],
    stop_reason: stopReason(reply, toolUses.length > 0),
    stop_sequence: null,
    stop_details: refusal ? { type: 'refusal', category: null, explanation: refusal } : null,
    container: null,
    diagnostics: null,
    usage: {
      input_tokens: usage.input,
      output_tokens: usage.output,
      cache_read_input_tokens: usage.cacheRead,
      cache_creation_input_tokens: usage.cacheWrite,
      cache_creation: null,
      output_tokens_details: null,
      server_tool_use: null,
      inference_geo: null,
      service_tier: 'standard',
      speed: 'standard',
    },
  }
}

const stopReason = ({ refusal, isCutOff }: Reply, usesTools: boolean) => {
  if (refusal) return 'refusal'
  if (isCutOff) return 'max_tokens'
  return usesTools ? 'tool_use' : 'end_turn'
}

/** The package's client adds `output_text`; the service does not send it. */
type SentResponse = Omit<Response, 'output_text'>

export const writeResponse = (reply: Reply): SentResponse => {
  const { id, model, text, refusal, isCutOff, actions, calls, callsFirst, usage } = reply
  const computerCalls = actions.length ? [computerCall(reply)] : []
  const functionCalls = calls.map(({ id, name, args }) => ({
    type: 'function_call' as const,
    call_id: id,
    name,
    arguments: asText(args),
  }))
  const inputTokens = usage.input + usage.cacheRead + usage.cacheWrite
  return {
    id,
    object: 'response',
    created_at: 0,
    model,
    status: isCutOff ? 'incomplete' : 'completed',
    output: [
      ...(text ? [outputMessage(id, { type: 'output_text', text, annotations: [] })] : []),
      ...(refusal ? [outputMessage(id, { type: 'refusal', refusal })] : []),
      ...(callsFirst ? [...functionCalls, ...computerCalls] : [...computerCalls, ...functionCalls]),
    ],
    usage: {
      input_tokens: inputTokens,
      input_tokens_details: {
        cached_tokens: usage.cacheRead,
        cache_write_tokens: usage.cacheWrite,
      },
      output_tokens: usage.output,
      output_tokens_details: { reasoning_tokens: 0 },
      total_tokens: inputTokens + usage.output,
    },
    error: null,
    incomplete_details: isCutOff ? { reason: 'max_output_tokens' } : null,
    instructions: null,
    metadata: null,
    parallel_tool_calls: true,
    temperature: null,
    top_p: null,
    tool_choice: 'auto',
    tools: [],
  }
}
const outputMessage = (id: string, part: ResponseOutputMessage['content'][number]) => ({
  type: 'message' as const,
  id: `${id}_message`,
  role: 'assistant' as const,
  status: 'completed' as const,
  content: [part],
})
const computerCall = ({ id, actions, safetyChecks }: Reply) => ({
  type: 'computer_call' as const,
  id: `${id}_item`,
  call_id: `${id}_actions`,
  status: 'completed' as const,
  actions,
  pending_safety_checks: safetyChecks,
})

const asText = (args: unknown) => (typeof args === 'string' ? args : JSON.stringify(args))
