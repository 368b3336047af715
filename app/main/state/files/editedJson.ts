import { type ParseError, parse, printParseErrorCode } from 'jsonc-parser'

const CUT_OFF = ['CloseBraceExpected', 'CloseBracketExpected']

/**
 * What can still be read of JSON that somebody has edited, and left a comma out, say. Undefined for what was cut off:
 * its last value may be half.
 */
export const parseEditedJson = (text: string): unknown => {
  const errors: ParseError[] = []
  const content: unknown = parse(text, errors)
  const isCutOff = errors.some(({ error }) => CUT_OFF.includes(printParseErrorCode(error)))
  return isCutOff ? undefined : content
}
