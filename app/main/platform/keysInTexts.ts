import { changeTexts } from '../../shared/changeTexts'

/** What stands in the place of a key. */
export const MASK = '••••'

/** What a service answers, without the keys that it repeats. */
export const maskAnswer = (text: string, keys: string[]) => answerMask(keys)(text)

/** Every text in a value that came as JSON, without the keys that a service repeats there. */
export const maskTexts = <Value>(value: Value, keys: string[]) =>
  changeTexts(value, answerMask(keys))

/** A text without keys that are known to stand in it, however short they are. */
export const maskKeys = (text: string, keys: string[]) => maskOf(keys)(text)

/** This much of a key in a row is no coincidence, and less is of no use to anybody, as in "sk-proj-********1234". */
const QUOTED_KEY_CHARS = 12
/** The main process stands still while it searches a refusal, and nobody reads a longer one. */
const MAX_REFUSAL_CHARS = 100_000

/**
 * Why a service refused a request with these headers, as it may be logged and shown. Some quote the key that they
 * refuse, whole, cut or with signs around it, so the whole word goes.
 */
export const withoutKeys = (refusal: string, headers: Record<string, string>) => {
  const text = refusal.slice(0, MAX_REFUSAL_CHARS)
  const keys = keysIn(headers)
  const secrets = keys.join(' ')
  const quotesKey = (word: string) => {
    for (let start = 0; start + QUOTED_KEY_CHARS <= word.length; start++) {
      if (secrets.includes(word.slice(start, start + QUOTED_KEY_CHARS))) return true
    }
    return word.includes(MASK)
  }
  const maskWhole = answerMask(keys)
  const clean = (words: string) =>
    maskWhole(words).replace(/\S+/g, (word) => (quotesKey(word) ? '[key]' : word))
  return isJson(text) ? inTexts(text, clean) : clean(text)
}

const HEADERS_WITHOUT_KEY = ['accept', 'content-type', 'anthropic-version']

/** What is secret in the headers of a request. */
export const keysIn = (headers: Record<string, string>) =>
  Object.entries(headers)
    .map(([name, value]) => ({ name: name.toLowerCase(), value }))
    .filter(({ name }) => !HEADERS_WITHOUT_KEY.includes(name))
    // In this header, the word before the key says of which kind it is.
    .map(({ name, value }) => (name === 'authorization' ? value.replace(/^\S+ +/, '') : value))

/** Shorter ones are no secrets, such as the "123" of a free service. */
export const SHORTEST_SECRET = 4

/** Keys like "demo" and "2024" count as whole words only: answers are full of words and numbers that hold them. */
const EVERYDAY_KEY = /^(\p{L}{1,7}|\d{1,7})$/u

const answerMask = (keys: string[]) => {
  const secrets = keys.filter((key) => key.length >= SHORTEST_SECRET)
  const everyday = secrets.filter((key) => EVERYDAY_KEY.test(key))
  const others = secrets.filter((key) => !EVERYDAY_KEY.test(key))
  const encoded = others.flatMap((key) => [key, inAddress(key)]).flatMap(withinBase64)
  const maskOthers = maskOf([...others, ...encoded])
  return (text: string) =>
    everyday.reduce(
      (masked, key) =>
        masked.replace(new RegExp(`(?<![\\p{L}\\d])${key}(?![\\p{L}\\d])`, 'gu'), MASK),
      maskOthers(text),
    )
}

const maskOf = (keys: string[]) => {
  // The longest come first: where one begins with another, only the longer one leaves no rest.
  const spellings = [...new Set(keys.flatMap(spellingsOf))].toSorted((a, b) => b.length - a.length)
  if (spellings.length === 0) return (text: string) => text
  // One pattern for all, since a list of tools has tens of thousands of texts.
  const any = new RegExp(spellings.map(asPattern).join('|'), 'g')
  return (text: string) => text.replace(any, MASK)
}
const asPattern = (text: string) =>
  text.slice(0, MAX_PATTERN_CHARS).replace(/[\\^$.*+?()[\]{}|/]/g, '\\$&')
/** Nobody can use the rest of a longer key, and a pattern that is much longer fails with the key in its error. */
const MAX_PATTERN_CHARS = 10_000

/** A key as itself, and as JSON, addresses and forms spell it. */
const spellingsOf = (key: string) => {
  const inJson = JSON.stringify(key).slice(1, -1)
  const inForm = new URLSearchParams([['', key]]).toString().slice(1)
  return [
    key,
    inJson,
    // Some services escape more than they must.
    inJson.replaceAll('/', '\\/'),
    inJson.replace(/\\"|[&'+<>]/g, (sign) => escaped(sign.slice(-1))),
    ...[inAddress(key), inForm].flatMap((text) => [text, text.replace(/%../g, lowerCase)]),
  ]
}
const inAddress = (key: string) => encodeURIComponent(key.toWellFormed())
const escaped = (sign: string) => `\\u00${sign.charCodeAt(0).toString(16).toUpperCase()}`
const lowerCase = (text: string) => text.toLowerCase()

/** What a key becomes in base64, and in its variant for addresses, whatever stands before and after it. */
const withinBase64 = (key: string) =>
  [0, 1, 2].flatMap((offset) => {
    const bytes = Buffer.concat([Buffer.alloc(offset), Buffer.from(key)])
    // Each sign holds 6 bits. Those at the ends share theirs with what stands beside the key.
    const ends = [Math.ceil((offset * 8) / 6), Math.floor((bytes.length * 8) / 6)]
    return [bytes.toString('base64').slice(...ends), bytes.toString('base64url').slice(...ends)]
  })

const isJson = (text: string) => {
  try {
    return typeof JSON.parse(text) === 'object'
  } catch {
    return false
  }
}

/** Changes each text in some JSON, which stays JSON. */
const inTexts = (json: string, change: (text: string) => string) =>
  json.replace(/"[^"\\]*(?:\\.[^"\\]*)*"/g, (text) => JSON.stringify(change(JSON.parse(text))))
