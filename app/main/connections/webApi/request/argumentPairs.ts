import { isRecord } from '../../../../shared/isRecord'
import { lookUp } from '../../../../shared/lookUp'
import { valueText } from './valueText'

/** How a definition wants an argument written where only text can stand. Most say nothing of it. */
type Writing = { style?: unknown; explode?: unknown }
type Pair = [name: string, text: string]

/** An argument as a query or a form carries it. */
export const argumentPairs = (name: string, value: unknown, writing: Writing): Pair[] => {
  if (writing.style === 'deepObject') return memberPairs(name, value)
  const line = joinedList(value, writing)
  return line === null ? [value].flat().map((item) => [name, valueText(item)]) : [[name, line]]
}

/** "filter[owner][name]" for what lies deep in an argument. */
const memberPairs = (name: string, value: unknown): Pair[] =>
  isRecord(value) || Array.isArray(value)
    ? Object.entries(value).flatMap(([key, member]) => memberPairs(`${name}[${key}]`, member))
    : [[name, valueText(value)]]

const SEPARATORS = { simple: ',', spaceDelimited: ' ', pipeDelimited: '|' }

/** A list as one text. Null for anything else, and for a list whose items are to be sent one by one. */
export const joinedList = (value: unknown, { style, explode }: Writing) => {
  const separator = lookUp(SEPARATORS, String(style)) ?? (explode === false ? ',' : null)
  const isRepeated = explode === true && style !== 'simple'
  if (!Array.isArray(value) || value.length === 0 || separator === null || isRepeated) return null
  return value.map(valueText).join(separator)
}
