import { z } from 'zod'
import { parseAddress, withoutEndSlashes } from '../../../../shared/address'
import { findPublished, OptionalText } from './signInService'

const DetailsSchema = z.object({
  issuer: OptionalText,
  authorization_endpoint: z.string().min(1),
  token_endpoint: z.string().min(1),
  registration_endpoint: OptionalText,
  revocation_endpoint: OptionalText,
  code_challenge_methods_supported: z.array(z.unknown()).catch([]),
  scopes_supported: z.array(z.unknown()).catch([]),
  authorization_response_iss_parameter_supported: z.boolean().catch(false),
})

/** What the sign-in service at an address publishes about itself, or null. */
export const findServiceDetails = async (address: string) => {
  // A hostile service could claim to be another one, send the user to its page, and ask for the codes that it gives. So
  // another issuer is believed only where the endpoint is its own.
  const isTrusted = (endpoint: string, issuer = address) =>
    originOf(issuer) === originOf(address) || originOf(endpoint) === originOf(issuer)

  const schema = DetailsSchema.refine((details) =>
    isTrusted(details.token_endpoint, details.issuer),
  )
  const details = await findPublished(metadataUrls(address), schema)
  if (!details) return null
  const { issuer = address, revocation_endpoint: revocation } = details
  return {
    ...details,
    issuer,
    revocation_endpoint: revocation && isTrusted(revocation, issuer) ? revocation : null,
  }
}
const originOf = (address: string) => parseAddress(address)?.origin

/** Where the details of an issuer may be, in the order to try. */
export const metadataUrls = (issuer: string) => {
  const url = parseAddress(issuer)
  if (!url) return []
  const { origin, pathname } = url
  const path = withoutEndSlashes(pathname)
  return [
    `${origin}/.well-known/oauth-authorization-server${path}`,
    `${origin}/.well-known/openid-configuration${path}`,
    ...(path ? [`${origin}${path}/.well-known/openid-configuration`] : []),
  ]
}
