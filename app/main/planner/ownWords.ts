import { ABOUT_SLOTS } from '../../shared/records/userFact'

/** What a planner may add when it makes a sentence of the user's words. None of it says who, what or where. */
const ADDED = new Set([
  ...'a an and are as at by for from go goes has have i in is it me my of on or the their they'.split(
    ' ',
  ),
  ...'this to use used user uses using want wants like likes prefer prefers with'.split(' '),
  ...ABOUT_SLOTS,
])

const splitter = new Intl.Segmenter(undefined, { granularity: 'word' })
const wordsIn = (text: string) =>
  [...splitter.segment(text.toLowerCase())].flatMap(({ segment, isWordLike }) =>
    isWordLike ? [segment] : [],
  )

/** Whether a sentence says nothing but what the user wrote, be it in other forms of the same words. */
export const isInOwnWords = (sentence: string, texts: string[]) => {
  const text = texts.join('\n')
  const written = new Set(wordsIn(text))
  const isWritten = (word: string) =>
    written.has(word) ||
    [...written].some((other) => isFormOf(word, other) || isFormOf(other, word))
  const letters = lettersOf(text)
  const { addresses, others } = partsOf(sentence)
  return (
    wordsIn(others).every((word) => ADDED.has(word) || isWritten(word)) &&
    addresses.every((address) => letters.includes(lettersOf(address)))
  )
}

/** "uses" of "use", "invoices" of "invoice". */
const isFormOf = (word: string, stem: string) =>
  stem.length >= 3 && word.startsWith(stem) && /^\p{L}{1,3}$/u.test(word.slice(stem.length))

/** Links, e-mail addresses, and numbers as long as those of accounts and telephones count as a whole. */
const partsOf = (sentence: string) => {
  const pieces = sentence.split(' ')
  const isAddress = (piece: string) => /@|:\/\/|\w\.\w/.test(piece)
  const rest = pieces.filter((piece) => !isAddress(piece)).join(' ')
  return {
    addresses: [...pieces.filter(isAddress), ...(rest.match(LONG_NUMBER) ?? [])],
    others: rest.replace(LONG_NUMBER, ' '),
  }
}
const LONG_NUMBER = /\d(?:[ ./-]?\d){5,}/g
const lettersOf = (text: string) => text.toLowerCase().replace(/[^\p{L}\p{N}]/gu, '')
