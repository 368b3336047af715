import { parseAnswer } from '../../platform/parseAnswer'

/** The JSON object in a model's text, which may stand between prose. */
export const extractJsonObject = (text: string): object | null =>
  parseObject(text) ?? parseObject(text.slice(text.indexOf('{'), text.lastIndexOf('}') + 1))

/** A strict tool schema makes a model send null for what it leaves out; our schemas expect no key at all. */
export const stripNulls = (value: unknown): unknown => {
  if (Array.isArray(value)) return value.map(stripNulls)
  if (typeof value !== 'object' || value === null) return value
  const given = Object.entries(value).filter(([, member]) => member !== null)
  return Object.fromEntries(given.map(([key, member]) => [key, stripNulls(member)]))
}

const parseObject = (text: string) => {
  const value = parseAnswer(text) ?? parseAnswer(withEscapes(text))
  return typeof value === 'object' ? value : null
}

/**
 * Many models write letters and the like with real line breaks in the text, and button names in quotation marks, which
 * JSON does not allow. A mark ends its text only where something of the JSON follows.
 */
const withEscapes = (json: string) => {
  let isInText = false
  return json.replace(SIGN, (sign: string, endOfText?: string) => {
    const isEscaped = sign.length > 1
    if (isInText && !endOfText) return isEscaped ? sign : JSON.stringify(sign).slice(1, -1)
    if (sign === '"') isInText = !isInText
    return sign
  })
}
const SIGN = /\\\S|("(?=\s*(?:[:}\]]|,\s*["[{])|\s+"))|["\\\n\r\t]/g
