/** This much in a row is no coincidence. */
const QUOTED_CHARS = 20

/** Some servers quote the whole request that they refuse. What its user wrote belongs in no log. */
export const withoutQuotes = (refusal: string, request: object) => {
  // To look for something in pictures, too, would take seconds.
  const json = JSON.stringify(request).replace(/[\w+/=]{200,}/g, '')
  const asPythonWrites = json.replaceAll('\\"', '"')
  const sent = [json, asPythonWrites, asPythonWrites.replaceAll('\\n', '\n')].join()
  // The name of a model or a parameter has no blanks, and tells what is wrong.
  const isQuote = (part: string) =>
    part.length === QUOTED_CHARS && /[^!-~]/.test(part) && sent.includes(part)
  // A service quotes behind words of its own. If those were sent as well, the chat tells of an earlier refusal.
  if (isQuote(refusal.slice(0, QUOTED_CHARS))) return refusal

  let shown = ''
  let quoteEnd = 0
  for (let at = 0; at < refusal.length; at++) {
    const begins = isQuote(refusal.slice(at, at + QUOTED_CHARS))
    if (at >= quoteEnd) shown += begins ? '…' : refusal.charAt(at)
    if (begins) quoteEnd = at + QUOTED_CHARS
  }
  return shown
}
