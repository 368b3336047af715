import { randomBytes } from 'node:crypto'
import type {
  ResponseComputerToolCall,
  ResponseInputImage,
  ResponseInputItem,
  ResponseInputText,
} from 'openai/resources/responses/responses'
import type { SafetyCheck } from '../../../modelAccess/interfaces/responsesReply'

/** The service gives a call its `id`; one that the program made up has none. */
type MadeUpCall = Omit<ResponseComputerToolCall, 'id'>
export type InputItem = ResponseInputItem | MadeUpCall

/** Small controls stay readable only when the service does not shrink the picture further. */
const DETAIL = 'original'

export const textItem = (text: string): ResponseInputText => ({ type: 'input_text', text })
export const imageItem = (imageUrl: string): ResponseInputImage => ({
  type: 'input_image',
  image_url: imageUrl,
  detail: DETAIL,
})
export const userMessage = (
  ...content: (ResponseInputText | ResponseInputImage)[]
): ResponseInputItem => ({ role: 'user', content })
/** Each text that there is gets a message of its own. */
export const userTexts = (...texts: (string | undefined)[]) =>
  texts.flatMap((text) => (text ? userMessage(textItem(text)) : []))

export const functionOutput = (callId: string, output: string): ResponseInputItem => ({
  type: 'function_call_output',
  call_id: callId,
  output,
})

/** What the computer shows after a call. The model is never told more about each action. */
export const computerOutput = (
  callId: string,
  imageUrl: string,
  safetyChecks: SafetyCheck[] = [],
): ResponseInputItem => {
  const screenshot = { type: 'computer_screenshot' as const, image_url: imageUrl, detail: DETAIL }
  return {
    type: 'computer_call_output',
    call_id: callId,
    output: screenshot,
    ...(safetyChecks.length > 0 && { acknowledged_safety_checks: safetyChecks }),
  }
}

/** Shows the screen as if the model had asked for it, which saves the request in which it would. */
export const madeUpScreenshot = (imageUrl: string): InputItem[] => {
  const callId = `call_app${randomBytes(12).toString('hex')}`
  const call: MadeUpCall = {
    type: 'computer_call',
    call_id: callId,
    status: 'completed',
    actions: [{ type: 'screenshot' }],
    pending_safety_checks: [],
  }
  return [call, computerOutput(callId, imageUrl)]
}
