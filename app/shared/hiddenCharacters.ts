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

/**
 * Signs that belong to the letter before them: the blanks without width between the words of Khmer and its neighbours,
 * which are on the space bars there, and the forms of letters in Mongolian and in Japanese names. The variants beyond
 * those of names are not among them: hidden texts write letters with them.
 */
const PARTS_OF_WORDS = [
  String.raw`(?<=[\p{sc=Khmr}\p{sc=Laoo}\p{sc=Mymr}\p{sc=Thai}])\u200B`,
  String.raw`(?<=\p{sc=Mong})[\u180B-\u180F]`,
  String.raw`(?<=\p{sc=Han})[\u{E0100}-\u{E011F}]`,
]

/** Finds such signs, and in the first group what is to stay. */
const signsBut = (kept: string[], signs: RegExp) =>
  new RegExp(`(${kept.join('|')})|${signs.source}`, 'gu')

/**
 * Characters that nobody sees, but that models read, or that turn the order of what one sees: tags, direction marks and
 * the like. Emoji and some scripts need the joiners and the last variation selector.
 */
const HIDDEN = /(?!\u200C|\u200D|\uFE0F)\p{Default_Ignorable_Code_Point}/u
const HIDDEN_IN_WORDS = signsBut([...FLAGS, ...PARTS_OF_WORDS], HIDDEN)
const HIDDEN_ANYWHERE = signsBut(FLAGS, HIDDEN)
const TAG = signsBut(FLAGS, /[\u{E0000}-\u{E007F}]/u)

export const withoutHidden = (text?: string | null) => (text ?? '').replace(HIDDEN_IN_WORDS, '$1')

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

/** Makes the hidden characters of a text visible, wherever they stand: some could tell a stranger something. */
export const showHidden = (text: string) =>
  text.replace(
    HIDDEN_ANYWHERE,
    (sign, flag?: string) => flag ?? `‹U+${sign.codePointAt(0)?.toString(16).toUpperCase()}›`,
  )
