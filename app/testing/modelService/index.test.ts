import type { MessageCreateParams } from '@anthropic-ai/sdk/resources/messages'
import type { ChatCompletionCreateParams } from 'openai/resources/chat/completions'
import type { ResponseCreateParams } from 'openai/resources/responses/responses'
import { expect, onTestFinished, test } from 'vitest'
import { startModelService } from '.'

const picture = 'data:image/png;base64,AAAA'
const usage = { input: 1, output: 2, cacheRead: 30, cacheWrite: 400 }
const model = 'any'

const chatCompletions: ChatCompletionCreateParams = {
  model,
  messages: [
    { role: 'system', content: 'Be brief' },
    { role: 'user', content: 'Before' },
    { role: 'assistant', content: 'Yes?' },
    {
      role: 'user',
      content: [
        { type: 'text', text: 'Now' },
        { type: 'image_url', image_url: { url: picture } },
      ],
    },
  ],
}
const messages: MessageCreateParams = {
  model,
  max_tokens: 1,
  system: [{ type: 'text', text: 'Be brief' }],
  messages: [
    { role: 'user', content: 'Before' },
    { role: 'assistant', content: [{ type: 'tool_use', id: 'a', name: 'look', input: {} }] },
    {
      role: 'user',
      content: [
        {
          type: 'tool_result',
          tool_use_id: 'a',
          content: [
            { type: 'text', text: 'Now' },
            { type: 'image', source: { type: 'base64', media_type: 'image/png', data: 'AAAA' } },
          ],
        },
      ],
    },
  ],
}
const responses: ResponseCreateParams = {
  model,
  instructions: 'Be brief',
  previous_response_id: 'before',
  input: [
    { type: 'function_call_output', call_id: 'a', output: 'Now' },
    {
      type: 'computer_call_output',
      call_id: 'b',
      output: { type: 'computer_screenshot', image_url: picture },
    },
  ],
}

const functionCall = { name: 'launchApp', arguments: '{"name":"Notes"}' }
const messagesReply = {
  content: [
    { type: 'text', text: 'Ready' },
    { type: 'tool_use', name: 'launchApp', input: { name: 'Notes' } },
  ],
  usage: {
    input_tokens: 1,
    output_tokens: 2,
    cache_read_input_tokens: 30,
    cache_creation_input_tokens: 400,
  },
}
const responsesReply = {
  output: [
    { type: 'message', content: [{ type: 'output_text', text: 'Ready' }] },
    { type: 'function_call', ...functionCall },
  ],
  usage: {
    input_tokens: 431,
    output_tokens: 2,
    input_tokens_details: { cached_tokens: 30, cache_write_tokens: 400 },
  },
}
const completionsReply = {
  choices: [{ message: { content: 'Ready', tool_calls: [{ function: functionCall }] } }],
  usage: {
    prompt_tokens: 431,
    completion_tokens: 2,
    prompt_tokens_details: { cached_tokens: 30 },
  },
}

test.each([
  ['openaiBaseUrl', '/chat/completions', chatCompletions, completionsReply],
  ['openaiBaseUrl', '/responses', responses, responsesReply],
  ['metaBaseUrl', '/responses', responses, responsesReply],
  ['anthropicBaseUrl', '/v1/messages', messages, messagesReply],
  ['velmoBaseUrl', '/v1/messages', messages, messagesReply],
  ['velmoBaseUrl', '/v1/responses', responses, responsesReply],
] as const)('%s%s is read and answered in its own shape', async (address, path, body, reply) => {
  const service = await startModelService(({ system, text, image }) => {
    expect([system, text, image]).toEqual(['Be brief', 'Now', picture])
    return { text: 'Ready', calls: [{ name: 'launchApp', args: { name: 'Notes' } }], usage }
  })
  onTestFinished(service.end)

  const answer = await fetch(service.addresses[address] + path, {
    method: 'POST',
    body: JSON.stringify(body),
  })
  expect(await answer.json()).toMatchObject(reply)
  expect(answer.headers.has('x-velmo-cost-usd-micros')).toBe(address === 'velmoBaseUrl')
})
