/** Of thousands of accents one after the other, putting them in order takes minutes. */
const MAX_NAME_CHARS = 1000

/**
 * A name as people and models write it after they have read it on the screen: there an accent that is stored apart from
 * its letter looks like any other, and so does a blank that keeps words on one line. The quotes and dashes that word
 * processors put into a text, and so into the names of files, are written as keyboards have them.
 */
export const asRead = (name: string) =>
  (name.length > MAX_NAME_CHARS ? name : name.normalize('NFKC'))
    .replace(/[‘’]/g, "'")
    .replace(/[“”]/g, '"')
    .replace(/[‐‑–—]/g, '-')
    .replace(/\s+/g, ' ')

/**
 * The same where capitals do not count. In Turkish, that of "i" has a dot, and that of "ı" has none. Accents and the signs
 * on Arabic letters count as little, since people in a hurry leave them out: "cafe", "arrete", "отчет".
 */
export const inPlainLetters = (name: string) =>
  asRead(name)
    .toUpperCase()
    .toLowerCase()
    .replace(/i\u0307/g, 'i')
    .replace(/[à-žё]/g, (letter) => letter.normalize('NFD').charAt(0))
    .replace(/[\u064B-\u0652]/g, '')
    .replace(/[أإآ]/g, 'ا')
