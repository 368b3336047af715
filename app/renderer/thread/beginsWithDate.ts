/** These write a date as "3. Mai", which looks like the third line of a list. */
const LANGUAGES = ['cs', 'da', 'de', 'et', 'fi', 'hr', 'is', 'lv', 'nb', 'sk', 'sl', 'sr-Latn']
const MONTHS = 12

let names: Set<string> | undefined
const monthNames = () =>
  new Set(
    LANGUAGES.flatMap((language) => {
      const format = new Intl.DateTimeFormat(language, { day: 'numeric', month: 'long' })
      return Array.from({ length: MONTHS }, (_, month) =>
        format
          .format(new Date(2024, month, 1))
          .slice('1. '.length)
          .toLowerCase(),
      )
    }),
  )

const DAY_AND_WORD = /^\s*\d{1,2}\.\s+(\p{L}+)/u
export const beginsWithDate = (line: string) => {
  const [, word] = DAY_AND_WORD.exec(line) ?? []
  if (!word) return false
  names ??= monthNames()
  return names.has(word.toLowerCase())
}
