// The service cleans the line again: its copy of this rule and these constants must stay the same.
export const MAX_CHARS = 120
/** A word that may hold a number, an address or a file name. */
export const PRIVATE_WORD = /[0-9@/\\]|\.\S/

/** The planner's line on the kind of job, without its private words; null when it then says too little. */
export const clean = (line: unknown) => {
  if (typeof line !== 'string') return null
  const words = line
    .toLowerCase()
    .split(/\s+/)
    // A dot that stands alone is no word.
    .filter((word) => word && word !== '.' && !PRIVATE_WORD.test(word))
  const summary = words.join(' ').replace(/\.+$/, '')
  // A longer line is the request itself, not a description of it.
  return words.length < 2 || summary.length > MAX_CHARS ? null : summary
}
