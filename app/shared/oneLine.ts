/** A text on one line, without spare white space. */
export const oneLine = (text?: string | null) => (text ?? '').replace(/[\s\x85]+/g, ' ').trim()

/** The same, and cut where it is longer than its place. */
export const shortLine = (text: string | null | undefined, maxChars: number) => {
  const line = oneLine(text)
  return line.length > maxChars ? `${beginningOf(line, maxChars - 1)}…` : line
}

/** Where an emoji would be cut in half, it is left out. */
export const beginningOf = (text: string, maxChars: number) =>
  text.slice(0, maxChars).replace(/[\uD800-\uDBFF]$/, '')
