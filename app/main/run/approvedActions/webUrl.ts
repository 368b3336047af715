/** The canonical address of a web page, or null for any other. Without a scheme it is taken for https. */
export const normalizeWebUrl = (raw: string) => {
  const text = raw.trim()
  const address = /^[a-z][a-z\d+.-]*:\/\//i.test(text) ? text : `https://${text}`
  if (!text || !URL.canParse(address)) return null
  const { protocol, href } = new URL(address)
  return ['http:', 'https:'].includes(protocol) ? href : null
}

/** As much of an address as may be logged: the rest can hold what the user looks for, or a key. */
export const withoutQuery = (address: string) => {
  const { origin, pathname } = new URL(address)
  return `${origin}${pathname}`
}
