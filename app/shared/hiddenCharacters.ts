const BLACK_FLAG = 0x1f3f4
const TAGS = 0xe0000
const LAST_TAG = 0xe007f

/** The flags of England, Scotland and Wales. Each is a black one, with a word behind it that is written in tags. */
const FLAGS = ['gbeng', 'gbsct', 'gbwls'].map((word) =>
  String.fromCodePoint(
    BLACK_FLAG,
    ...Array.from(word, (letter) => TAGS + letter.charCodeAt(0)),
    LAST_TAG,
  ),
)

/** Finds such signs, and flags whole: the first group then holds the flag. */
const signsOrFlag = (signs: RegExp) => new RegExp(`(${FLAGS.join('|')})|${signs.source}`, 'gu')

/**
 * Characters that nobody sees, but that models read, or that turn the order of what one sees: tags, direction marks and
 * the like. Emoji and some scripts need the joiners and the last variation selector.
 */
const HIDDEN = signsOrFlag(/(?!\u200C|\u200D|\uFE0F)\p{Default_Ignorable_Code_Point}/u)
const TAG = signsOrFlag(/[\u{E0000}-\u{E007F}]/u)

export const withoutHidden = (text?: string | null) =>
  (text ?? '').replace(HIDDEN, '$1')

/** Takes them out of all texts in a value that came as JSON. */
export const withoutHiddenTexts = <Value>(value: Value): Value =>
  JSON.parse(withoutHidden(JSON.stringify(value)))

/**
 * Takes out the tags alone, with which somebody can write to models behind any text. Whatever else a document has in it is
 * still there when it is given back.
 */
export const withoutTags = (text: string) => text.replace(TAG, '$1')

/**
 * Somebody else's words, to be put into a sentence: without the marks that would change the order of the words around
 * them.
 */
export const withoutTurns = (text: string) => text.replace(/[\u202A-\u202E\u2066-\u2069]/g, '')

/** Makes the hidden characters of a text visible. */
export const showHidden = (text: string) =>
  text.replace(
    HIDDEN,
    (sign, flag?: string) => flag ?? `‹U+${sign.codePointAt(0)?.toString(16).toUpperCase()}›`,
  )
