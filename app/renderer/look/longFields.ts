import { isLong } from './longText'

/** Signs that the program's own font lacks. */
const OTHER_SIGN = /[^\0-\u024F\u1E00-\u20BF]/
/** Letters that are written from right to left. */
const LEFTWARD =
  /[\u0590-\u08FF\u200F\uFB1D-\uFDFF\uFE70-\uFEFC\u{10800}-\u{10FFF}\u{1E800}-\u{1EFFF}]/u

/**
 * Leaves out of a field's look what would hold up the window for seconds at each letter of a long text. The time to lay
 * one out grows with the square of its length where words come from another font than the blanks between them, and
 * where each paragraph may run its own way.
 */
export const easeField = (field: HTMLInputElement | HTMLTextAreaElement, added = '') => {
  const text = field.value + added
  const hasOwnFont = !isLong(text) || !OTHER_SIGN.test(text)
  const hasOwnWay = !isLong(text) || LEFTWARD.test(text)
  field.style.fontFamily = hasOwnFont ? '' : 'system-ui, sans-serif'
  field.style.unicodeBidi = hasOwnWay ? '' : 'normal'
}

/** Does so in whatever field the user writes. */
export const easeLongFields = () => {
  // What is pasted is laid out before the page hears that it is there.
  addEventListener('beforeinput', ({ target, data }) =>
    easeField(target as HTMLTextAreaElement, data ?? ''),
  )
  addEventListener('input', ({ target }) => easeField(target as HTMLTextAreaElement))
}
