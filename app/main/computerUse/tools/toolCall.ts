import { asRecord } from '../../../shared/isRecord'
import type { FunctionCall } from '../../modelAccess/interfaces/responsesReply'

/** Answers a call in words for the model. Whatever the model wrote, it does not fail. */
export type ToolHandler = (call: FunctionCall) => string | Promise<string>

/** What a tool was called with. One provider sends it as JSON, and what cannot be read counts as nothing. */
export const argumentsOf = (call: Pick<FunctionCall, 'arguments'>) => asRecord(parseArguments(call))

/** Whether the model has broken off in the middle of them. */
export const areUnreadable = (call: Pick<FunctionCall, 'arguments'>) =>
  parseArguments(call) === undefined

const parseArguments = ({ arguments: given }: Pick<FunctionCall, 'arguments'>): unknown => {
  if (typeof given !== 'string') return given
  try {
    return JSON.parse(given.trim() || '{}')
  } catch {
    return undefined
  }
}

export const textArgument = (argument: unknown) =>
  typeof argument === 'string' || typeof argument === 'number' ? String(argument).trim() : ''
