/** A letter of a script that writes words apart, as Chinese, Japanese, and those around Thai do not. */
export const LETTER_OF_WORD = String.raw`[[\p{L}\p{M}\p{N}]--[\p{sc=Han}\p{sc=Hira}\p{sc=Kana}\p{sc=Thai}\p{sc=Laoo}\p{sc=Khmr}\p{sc=Mymr}]]`
