import { asRecord } from '../../../shared/isRecord'
import type { FunctionCall } from '../../modelAccess/interfaces/responsesReply'
import { parseAnswer } from '../../platform/parseAnswer'

/** Answers a call in words for the model. Whatever the model wrote, it does not fail. */
export type ToolHandler = (call: FunctionCall) => string | Promise<string>

/** What a tool was called with. What cannot be read counts as nothing. */
export const argumentsOf = ({ arguments: given }: Pick<FunctionCall, 'arguments'>) =>
  asRecord(readArguments(given))

/** Whether the model has broken off in the middle of them. */
export const areUnreadable = ({ arguments: given }: Pick<FunctionCall, 'arguments'>) =>
  readArguments(given) === null

/**
 * One provider sends arguments as text, the other as a record. Null when they cannot be read. A tool that takes none
 * may be sent no text, or "null".
 */
export const readArguments = (given: unknown) => {
  if (typeof given !== 'string') return given ?? {}
  const json = given.trim()
  return json === '' || json === 'null' ? {} : parseAnswer(json)
}

export const textArgument = (argument: unknown) =>
  typeof argument === 'string' || typeof argument === 'number' ? String(argument).trim() : ''
