/** Shorter ones are no secret, such as the "123" of a free service. Masked, they would take figures out of its answers. */
const MIN_SECRET_CHARS = 4

/** What a service says, without the keys that it repeats. */
export const maskAnswer = (text: string, keys: string[]) => {
  const secrets = keys.filter(({ length }) => length >= MIN_SECRET_CHARS)
  const encoded = secrets.flatMap((key) => [key, inAddress(key)]).flatMap(withinBase64)
  return maskKeys(text, [...secrets, ...encoded])
}

/** A text without the keys that stand in it, also as JSON, addresses and forms spell them. */
export const maskKeys = (text: string, keys: string[]) =>
  [...new Set(keys.flatMap(spellingsOf))]
    // Where one begins with another, only the longer one leaves no rest.
    .toSorted((a, b) => b.length - a.length)
    .reduce((masked, spelling) => masked.replaceAll(spelling, '••••'), text)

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
