import { changeTexts } from '../../shared/changeTexts'
import type { DesktopAgent } from '../../shared/ipc'

/**
 * Marks that belong to the sign before them. The time to draw one sign grows with the square of their number: some
 * thousands take the window away. Unicode, too, calls no more than 30 in a row safe, and no language needs as many.
 */
const ENDLESS_SIGN =
  /([\p{M}\p{Emoji_Modifier}\u0E33\u0EB3]{30})[\p{M}\p{Emoji_Modifier}\u0E33\u0EB3]+/gu

/**
 * Words are looked up where a script has no blanks between them, which takes time that grows with the square of their
 * length, and other letters are joined. 100 kB without a blank take the window away for a minute.
 */
const MOST_LETTERS = 2000
const WORD_PIECE = new RegExp(
  String.raw`(?:(?![\p{sc=Latn}\p{sc=Hani}\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}])[\p{L}\p{M}]){1,${MOST_LETTERS}}\p{M}*`,
  'gu',
)
/** The narrowest blank that can be seen: what nobody sees is shown where the user allows a call. */
const HAIR_SPACE = '\u200A'

const withBlanks = (text: string) =>
  text.replace(WORD_PIECE, (piece) => (piece.length < MOST_LETTERS ? piece : piece + HAIR_SPACE))

/** Leaves out of a text what could crash the window that draws it. Nothing that people write is changed. */
export const drawable = (text: string) => {
  const drawn = text.replace(ENDLESS_SIGN, '$1')
  return drawn.length < MOST_LETTERS ? drawn : withBlanks(drawn)
}

/** The page's way to the main process, from which all that it shows comes, with every text made safe to draw. */
export const withDrawableTexts = ({ invoke, on }: DesktopAgent): DesktopAgent => ({
  invoke: async (...request) => changeTexts(await invoke(...request), drawable),
  on: (channel, listener) => on(channel, (payload) => listener(changeTexts(payload, drawable))),
})
