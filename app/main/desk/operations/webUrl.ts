import { parseWebAddress } from '../../../shared/address'

/**
 * Without a scheme, a page's address begins with its host. A mail address has another name before that, and of a file's
 * path the first folder would pass for a host.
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
