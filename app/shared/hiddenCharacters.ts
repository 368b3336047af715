/**
 * Characters that nobody sees, but that models read, or that turn the order of what one sees: tags, direction marks and
 * the like. Emoji and some scripts need the joiners and the last variation selector.
 */
const HIDDEN = /(?!\u200C|\u200D|\uFE0F)\p{Default_Ignorable_Code_Point}/gu

export const withoutHidden = (text?: string | null) => (text ?? '').replace(HIDDEN, '')

/** Takes them out of all texts in a value that came as JSON. */
export const withoutHiddenTexts = <Value>(value: Value): Value =>
  JSON.parse(withoutHidden(JSON.stringify(value)))

/**
 * Takes out the tags alone, with which somebody can write to models behind any text. Whatever else a document has in it is
 * still there when it is given back. The flag of Wales is a black one with six tags.
 */
export const withoutTags = (text: string) =>
  text.replace(/(?<!\u{1F3F4}[\u{E0020}-\u{E007E}]{0,5})[\u{E0000}-\u{E007F}]/gu, '')

/**
 * Somebody else's words, to be put into a sentence: without the marks that would change the order of the words around
 * them.
 */
export const withoutTurns = (text: string) => text.replace(/[\u202A-\u202E\u2066-\u2069]/g, '')

/** Makes the hidden characters of a text visible. */
export const showHidden = (text: string) =>
  text.replace(HIDDEN, (sign) => `‹U+${sign.codePointAt(0)?.toString(16).toUpperCase()}›`)
