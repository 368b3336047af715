import { parseWebAddress } from '../../../shared/address'

/**
 * Without a scheme, the address of a page begins with its host. In a mail address a name comes before that, and in the
 * path of a file the first folder would pass for a host.
 */
const HOST_FIRST = /^(?:\/\/)?(?![.~]|[a-z]:\/)[^/\\?#@]+(?:[/?#]|$)/i

/** Makes an address of a web page canonical, and takes one without a scheme for https. Null for any other. */
export const normalizeWebUrl = (raw: string) => {
  const text = raw.trim()
  const hasScheme = /^[a-z][a-z\d+.-]*:\/\//i.test(text)
  if (!(hasScheme || HOST_FIRST.test(text))) return null
  return parseWebAddress(hasScheme ? text : `https://${text}`)?.href ?? null
}

/** Leaves of an address what may be logged: the rest can hold what the user looks for, or a key. */
export const withoutQuery = (address: string) => {
  const { origin, pathname } = new URL(address)
  return `${origin}${pathname}`
}
