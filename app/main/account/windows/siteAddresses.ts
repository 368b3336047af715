import { isWebAddress, parseAddress } from '../../../shared/address'

/** What a page may have opened outside of its window. */
export const mayOpenOutside = (address: string) =>
  isWebAddress(address) || parseAddress(address)?.protocol === 'mailto:'

type SitePage = {
  base: string
  /** Any id in the path is percent-encoded. */
  path: string
  query: Record<string, string>
  darkMode: boolean
}
export const siteAddress = ({ base, path, query, darkMode }: SitePage) =>
  `${base}${path}?${new URLSearchParams({ ...query, ...(darkMode && { theme: 'dark' }) })}`

/** Where in the service's site an address leads, or null for anywhere else. */
export const pathOnSite = (address: string, base: string) => {
  const [url, site] = [parseAddress(address), parseAddress(base)]
  return url && site && url.origin === site.origin ? url.pathname : null
}

/** Where the site sends a window in which somebody has signed in. */
export const isDesktopDoneUrl = (address: string, base: string) =>
  pathOnSite(address, base) === '/account/desktop-done'

/** A sign-in there would give a session to the site only, and no key to the program. */
export const isSiteSignInUrl = (address: string, base: string) =>
  ['/account/sign-in', '/account/sign-up'].includes(pathOnSite(address, base) ?? '')

/**
 * Whether an address is where successful payments end. Its site does not matter: the service has named its own to the
 * payment provider.
 */
export const isPaidReturnUrl = (address: string) => {
  const url = parseAddress(address)
  return url?.pathname === '/account' && url.searchParams.get('paid') === '1'
}
