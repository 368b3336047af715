import { closeSync, fstatSync, openSync, readSync } from 'node:fs'

/** The hosted service takes no more. */
const LOG_TAIL_BYTES = 1_000_000

// The pattern takes every word whole, address or not. One that fits addresses alone would start anew at each letter of a
// long word, and need minutes for a megabyte without a blank.
const EMAIL_RE = /[\p{L}\p{M}\p{N}._%+-]+(@[\p{L}\p{M}\p{N}.-]+\.[\p{L}\p{M}]{2,})?/gu

/** The newest lines of the log, with all e-mail addresses masked. */
export const logTail = (logPath: string, maxBytes = LOG_TAIL_BYTES) => {
  const live = fileTail(logPath, maxBytes)
  const room = maxBytes - live.bytes.length
  const rotated = room > 0 ? fileTail(`${logPath}.1`, room) : null

  const text = Buffer.concat(rotated ? [rotated.bytes, live.bytes] : [live.bytes]).toString()
  const { isCut } = rotated ?? live
  return maskEmails(isCut ? text.slice(text.indexOf('\n') + 1) : text)
}

const maskEmails = (text: string) =>
  text.replace(EMAIL_RE, (word, domain) => (domain ? '[email]' : word))

/** A file that cannot be read counts as empty: a report never fails on its own log. */
const fileTail = (path: string, maxBytes: number) => {
  try {
    const file = openSync(path, 'r')
    try {
      const { size } = fstatSync(file)
      const start = Math.max(0, size - maxBytes)
      const bytes = Buffer.alloc(size - start)
      const length = readSync(file, bytes, { position: start })
      return { bytes: bytes.subarray(0, length), isCut: start > 0 }
    } finally {
      closeSync(file)
    }
  } catch {
    return { bytes: Buffer.alloc(0), isCut: false }
  }
}
