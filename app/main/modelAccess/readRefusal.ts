import { z } from 'zod'
import { withoutKeys } from '../platform/keysInTexts'
import { withoutQuotes } from './withoutQuotes'

/** What the body of a refusal says, whichever provider wrote it, without the keys and the words of the request. */
export const readRefusal = (
  json: unknown,
  { headers, body }: { headers: Record<string, string>; body: object },
) => {
  // Some services put it into a list.
  const { error, message, detail } = RefusalSchema.parse(Array.isArray(json) ? json[0] : json)
  const text = error.message ?? message ?? detail
  const code = error.code ?? error.type
  const said = (words: string | number, maxChars: number) =>
    withoutKeys(String(words), headers).slice(0, maxChars)
  return {
    text: text && withoutQuotes(said(text, MAX_TEXT_CHARS), body),
    code: code === undefined ? null : said(code, MAX_CODE_CHARS),
  }
}
const MAX_TEXT_CHARS = 1000
const MAX_CODE_CHARS = 80

const Text = z.string().min(1).optional().catch(undefined)
const Token = z
  .union([z.string().min(1), z.number()])
  .optional()
  .catch(undefined)
/** Some servers on the user's own computer send a mere text as an error. A single word would explain it to nobody. */
const Sentence = z.string().regex(/\s/)
const RefusalSchema = z
  .object({
    error: z
      .object({ message: Text, code: Token, type: Token })
      .or(Sentence.transform((message) => ({ message, code: undefined, type: undefined })))
      .catch({}),
    message: Text,
    /** Where RFC 9457, the standard for the errors of web APIs, has the reason. */
    detail: Text,
  })
  .catch({ error: {} })
