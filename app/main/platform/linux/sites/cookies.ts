import type { Protocol } from 'devtools-protocol'
import type { Partition } from '../../siteWindows'
import type { DevToolsSession } from '../chromium/devTools'

type Cookie = Pick<Protocol.Network.Cookie, 'name' | 'domain' | 'path' | 'secure'>

/** The cookies of a partition, which `ask` asks its browser for. */
export const createCookies = ({ ask }: Pick<DevToolsSession, 'ask'>): Partition['cookies'] => {
  const find = async (url: string, name: string) => {
    const { cookies } = await ask('Storage.getCookies', {})
    return cookies.filter((cookie) => cookie.name === name && isSentTo(cookie, url))
  }
  return {
    get: async ({ url, name }) =>
      (await find(url, name)).map(({ value, session, expires }) =>
        session ? { value } : { value, expirationDate: expires },
      ),
    set: async ({ expirationDate, sameSite: _, ...cookie }) => {
      const whole = { ...cookie, sameSite: 'Lax' as const, expires: expirationDate }
      await ask('Storage.setCookies', { cookies: [whole] })
    },
    remove: async (url, name) => {
      const expired = (await find(url, name)).map(({ domain, path, secure }) => ({
        ...{ name, domain, path, secure },
        value: '',
        expires: 1,
      }))
      await ask('Storage.setCookies', { cookies: expired })
    },
  }
}

/** Whether a request to the address carries the cookie. */
export const isSentTo = ({ domain, path, secure }: Cookie, url: string) => {
  const { protocol, hostname, pathname } = new URL(url)
  const isOfHost = domain.startsWith('.') ? `.${hostname}`.endsWith(domain) : hostname === domain
  const isOfPath = pathname === path || pathname.startsWith(path.endsWith('/') ? path : `${path}/`)
  return isOfHost && isOfPath && (protocol === 'https:' || !secure)
}
