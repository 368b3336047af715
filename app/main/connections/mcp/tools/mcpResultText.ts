import { textOf } from '../../../../shared/definitions'
import { asRecord, isRecord } from '../../../../shared/isRecord'
import { answerText, MAX_RESULT_CHARS } from '../../forModels/answerText'

/** What a model is told of the result of a tool. */
export const mcpResultText = (label: string, result: unknown, keys: string[] = []) => {
  const lead =
    asRecord(result).isError === true
      ? `Error: ${label} reported a failure. Fix the inputs and call again, or do this step on screen.`
      : `${label} answered.`
  return answerText({ lead, text: resultWords(result), keys })
}

/** The words in the result of a tool, which may hold anything at any place. */
export const resultWords = (result: unknown) => {
  const { content, structuredContent } = asRecord(result)
  // No result shows more pieces than it may have characters.
  const pieces = Array.isArray(content) ? content.slice(0, 2 * MAX_RESULT_CHARS).map(pieceText) : []
  if (pieces.length === 0 && isRecord(structuredContent)) {
    pieces.push(JSON.stringify(structuredContent))
  }
  return pieces.join('\n')
}

const pieceText = (item: unknown) => {
  const { type, text, resource, uri } = asRecord(item)
  if (type === 'text') return textOf(text)
  if (type === 'resource_link') return `[link ${textOf(uri)}]`
  if (type !== 'resource') return `[${textOf(type)}]`
  const { text: content, uri: place } = asRecord(resource)
  return textOf(content) || `[resource ${textOf(place)}]`
}
