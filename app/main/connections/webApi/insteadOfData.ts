import { asRecord, isRecord } from '../../../shared/isRecord'
import type { Trial } from '../../../shared/records/connections'
import { parseAnswer } from '../../platform/parseAnswer'

/**
 * What an answer holds in place of the data that was asked for. Websites answer at any address with a page, as logins do,
 * and some services say only in their words that they refuse a key: all with 200.
 */
export const insteadOfData = (text: string): Trial['instead'] | null => {
  if (/^\s*<(?:!doctype html|html)\b/i.test(text)) return 'a web page'
  const { ok, success, error } = asRecord(text.length < MAX_ERROR_CHARS && parseAnswer(text))
  const isError = isRecord(error) || (typeof error === 'string' && error !== '')
  return isError || ok === false || success === false ? 'an error' : null
}

/** Whatever is longer holds data. */
const MAX_ERROR_CHARS = 10_000
