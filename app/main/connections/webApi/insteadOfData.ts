import { asRecord, isRecord } from '../../../shared/isRecord'
import type { Trial } from '../../../shared/records/connections'
import { parseAnswer } from '../../platform/parseAnswer'

/**
 * What an answer holds in place of the data that was asked for. Websites answer at any address with a page, as logins do,
 * and some services say only in their words that they refuse a key: all with 200.
 */
export const insteadOfData = (text: string): Trial['instead'] | null => {
  if (/^\s*<(?:!doctype html|html)\b/i.test(text)) return 'a web page'
  const answer = asRecord(text.length < MAX_ERROR_CHARS && parseAnswer(text))
  // A list of errors may be the very data that was asked for.
  const errors = isRecord(answer.errors) && answer.errors
  const isError = [answer.error, errors, answer.error_message].some(saysSomething)
  return isError || answer.ok === false || answer.success === false ? 'an error' : null
}

/** Many services always send the field, and leave it empty while all is well. */
const saysSomething = (error: unknown) => Object.keys(Object(error)).length > 0

/** Whatever is longer holds data. */
const MAX_ERROR_CHARS = 10_000
