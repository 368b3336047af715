import { isLong, PIECE_CHARS } from '../look/longText'

/**
 * Lines below each other, many of them in parts. The time to lay out a text can grow with the square of its length, and the
 * time to find out in which direction it runs with that of the number of its parts.
 */
export const linesHtml = ([first = '', ...others]: string[]) => {
  const parts = [first]
  for (const line of others) {
    const longer = `${parts.at(-1)}\n${line}`
    if (isLong(longer)) parts.push(line)
    else parts[parts.length - 1] = longer
  }
  return parts.length > 1 ? parts.map(partHtml).join('') : parts.join()
}
/** An empty line at the end of a part needs a break of its own to be there. */
const partHtml = (part: string) =>
  part === '' || part.endsWith('\n') ? `<div>${part}\n</div>` : `<div>${part}</div>`

/** A line that is too long to be laid out at once becomes several. No sign that was escaped is torn apart. */
export const linePieces = (line: string) => (isLong(line) ? (line.match(LINE_PIECE) ?? []) : [line])
const LINE_PIECE = new RegExp(`(?:&#?\\w{1,9};|.){1,${PIECE_CHARS}}`, 'gsu')
