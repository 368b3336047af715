import { asRecord } from '../../../shared/isRecord'
import type { FunctionCall } from '../../modelAccess/interfaces/responsesReply'

/** Answers a call in words for the model. Whatever the model wrote, it does not fail. */
export type ToolHandler = (call: FunctionCall) => string | Promise<string>

/** What a tool was called with. One provider sends it as JSON, and what cannot be read counts as nothing. */
export const argumentsOf = ({ arguments: given }: Pick<FunctionCall, 'arguments'>) => {
  try {
    return asRecord(typeof given === 'string' ? JSON.parse(given) : given)
  } catch {
    return {}
  }
}

export const textArgument = (argument: unknown) =>
  typeof argument === 'string' || typeof argument === 'number' ? String(argument).trim() : ''
