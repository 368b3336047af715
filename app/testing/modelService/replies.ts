import type { Message } from '@anthropic-ai/sdk/resources/messages'
import type { ChatCompletion } from 'openai/resources/chat/completions'
import type { Response, ResponseComputerToolCall } from 'openai/resources/responses/responses'
import type { ModelUsage } from '../../shared/records/modelUsage'
import { type ModelAction, toolsetCall } from './computerActions'

/** What the model says. Each writer puts it into the shape that one interface answers in. */
export type Reply = {
  id: string
  model: string
  text: string
  actions: ModelAction[]
  safetyChecks: ResponseComputerToolCall.PendingSafetyCheck[]
  calls: { id: string; name: string; args: unknown; toolset?: string }[]
  usage: Pick<ModelUsage, 'input' | 'output' | 'cacheRead' | 'cacheWrite'>
}

export const writeChatCompletion = ({ id, model, text, calls, usage }: Reply): ChatCompletion => {
  const promptTokens = usage.input + usage.cacheRead + usage.cacheWrite
  const toolCalls = calls.map(({ id, name, args }) => ({
    id,
    type: 'function' as const,
    function: { name, arguments: asText(args) },
  }))
  return {
    id,
    object: 'chat.completion',
    created: 0,
    model,
    choices: [
      {
        index: 0,
        finish_reason: calls.length ? 'tool_calls' : 'stop',
        logprobs: null,
        message: {
          role: 'assistant',
          content: text || null,
          refusal: null,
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

export const writeMessage = ({ id, model, text, actions, calls, usage }: Reply): Message => {
  const computerCalls = actions.map((action, index) => ({
    id: `${id}_action_${index}`,
    ...toolsetCall(action),
    toolset: 'computer',
  }))
  const toolUses = [...computerCalls, ...calls].map(({ id, name, args, toolset }) => ({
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
    content: [...(text ? [{ type: 'text' as const, text, citations: null }] : []), ...toolUses],
    stop_reason: toolUses.length ? 'tool_use' : 'end_turn',
    stop_sequence: null,
    stop_details: null,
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

/** The package's client adds `output_text`; the service does not send it. */
type SentResponse = Omit<Response, 'output_text'>

export const writeResponse = (reply: Reply): SentResponse => {
  const { id, model, text, actions, calls, usage } = reply
  const inputTokens = usage.input + usage.cacheRead + usage.cacheWrite
  return {
    id,
    object: 'response',
    created_at: 0,
    model,
    output: [
      ...(text ? [outputMessage(id, text)] : []),
      ...(actions.length ? [computerCall(reply)] : []),
      ...calls.map(({ id, name, args }) => ({
        type: 'function_call' as const,
        call_id: id,
        name,
        arguments: asText(args),
      })),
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
    incomplete_details: null,
    instructions: null,
    metadata: null,
    parallel_tool_calls: true,
    temperature: null,
    top_p: null,
    tool_choice: 'auto',
    tools: [],
  }
}
const outputMessage = (id: string, text: string) => ({
  type: 'message' as const,
  id: `${id}_message`,
  role: 'assistant' as const,
  status: 'completed' as const,
  content: [{ type: 'output_text' as const, text, annotations: [] }],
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
