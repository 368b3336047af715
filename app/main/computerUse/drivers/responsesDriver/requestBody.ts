import type { ResponseCreateParamsNonStreaming } from 'openai/resources/responses/responses'
import type { InputItem } from './inputItems'

export type RequestBody = Omit<ResponseCreateParamsNonStreaming, 'input' | 'model'> & {
  model: string
  input: InputItem[]
}
/** What is new in a request. */
export type News = Pick<RequestBody, 'input' | 'previous_response_id' | 'reasoning' | 'tool_choice'>
