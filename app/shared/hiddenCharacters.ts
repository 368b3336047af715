/**
 * Characters that nobody sees, but that models read, or that turn the order of what one sees: tags, direction marks and
 * the like. Emoji and some scripts need the joiners and the last variation selector.
 */
const HIDDEN = /(?!\u200C|\u200D|\uFE0F)\p{Default_Ignorable_Code_Point}/gu

export const withoutHidden = (text: string) => text.replace(HIDDEN, '')

/** The same for all texts in a value that came as JSON. */
export const withoutHiddenTexts = <Value>(value: Value): Value =>
  JSON.parse(withoutHidden(JSON.stringify(value)))

/** A text in which one can see them. */
export const showHidden = (text: string) =>
  text.replace(HIDDEN, (sign) => `‹U+${sign.codePointAt(0)?.toString(16).toUpperCase()}›`)
