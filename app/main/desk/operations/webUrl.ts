/** Makes an address of a web page canonical, and takes one without a scheme for https. Null for any other. */
export const normalizeWebUrl = (raw: string) => {
  const text = raw.trim()
  const address = /^[a-z][a-z\d+.-]*:\/\//i.test(text) ? text : `https://${text}`
  if (!text || !URL.canParse(address)) return null
  const { protocol, href } = new URL(address)
  return ['http:', 'https:'].includes(protocol) ? href : null
}

/** Leaves of an address what may be logged: the rest can hold what the user looks for, or a key. */
export const withoutQuery = (address: string) => {
  const { origin, pathname } = new URL(address)
  return `${origin}${pathname}`
}
