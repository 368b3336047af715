import { hostOf } from '../../../../shared/address'
import type { SignInServer } from './discovery'

type Service = Pick<SignInServer, 'issuer' | 'authorizationEndpoint' | 'tokenEndpoint'>

/**
 * Whether the page at which the user signs in belongs to the service itself. A hostile service could send the user to
 * another one's page, and wait for the code that it gives. Some have their page at "www.example.com", and all else at
 * "api.example.com".
 */
export const hasOwnPage = async ({ issuer, authorizationEndpoint, tokenEndpoint }: Service) => {
  // The list of all domains below which anybody can have one takes a while to load.
  const { getDomain } = await import('tldts')
  const siteOf = (address: string) =>
    getDomain(address, { allowPrivateDomains: true }) ?? hostOf(address)
  const site = siteOf(authorizationEndpoint)
  return [issuer, tokenEndpoint].some((own) => siteOf(own) === site)
}
