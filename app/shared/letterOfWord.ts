/** Chinese, Japanese, and those around Thai write no gaps between words. */
const GAPLESS = String.raw`\p{sc=Han}\p{sc=Hira}\p{sc=Kana}\p{sc=Thai}\p{sc=Laoo}\p{sc=Khmr}\p{sc=Mymr}`
export const WITHOUT_GAPS = new RegExp(`[${GAPLESS}]`, 'u')

/** A letter of a script that writes words apart. */
export const LETTER_OF_WORD = String.raw`[[\p{L}\p{M}\p{N}]--[${GAPLESS}]]`
