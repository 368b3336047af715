/** A text on one line, without spare white space. */
export const oneLine = (text?: string | null) => (text ?? '').replace(/[\s\x85]+/g, ' ').trim()

/** A text on one line, and cut where it is too long. */
export const shortLine = (text: string | null | undefined, maxChars: number) => {
  const line = oneLine(text)
  return line.length > maxChars ? `${beginningOf(line, maxChars - 1)}…` : line
}

/** The beginning of a text. An emoji that would be cut in half is left out. */
export const beginningOf = (text: string, maxChars: number) =>
  text.slice(0, maxChars).replace(/[\uD800-\uDBFF]$/, '')
