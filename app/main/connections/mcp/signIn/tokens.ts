import { z } from 'zod'
import { type HttpClient, sendThrough } from '../../../platform/httpClient'
import type { SignInServer } from './discovery'
import type { Registration } from './registration'
import { signInError } from './signInError'
import { OptionalText, postToService, signInUnreachable } from './signInService'

/** An access token that ends within this time is renewed rather than sent. */
const REFRESH_SKEW_MS = 60_000
const SIGN_IN_ENDED = ['invalid_grant', 'invalid_client', 'unauthorized_client']

/** Whom to ask for tokens, as whom, and what for. */
type TokenSource = Registration &
  Pick<SignInServer, 'issuer' | 'tokenEndpoint' | 'revocationEndpoint' | 'resource' | 'scope'>

/** A sign-in as it is saved. */
export type TokenRecord = TokenSource & {
  accessToken: string
  refreshToken: string | null
  /** In milliseconds since 1970. Null for one that does not end. */
  expiresAt: number | null
}
type Texts = Record<string, string>
type Grant = { grant_type: string; redirect_uri?: string } & Record<string, string>

const TokensSchema = z.object({
  access_token: z.string().min(1),
  refresh_token: OptionalText,
  expires_in: z.unknown().optional(),
  scope: OptionalText,
})

/** What a service gives for a grant: the code of a sign-in, or the refresh token of an earlier one. */
export const requestTokens = async (
  source: TokenSource & { refreshToken?: string | null },
  grant: Grant,
): Promise<TokenRecord> => {
  const { clientSecret = '', resource, tokenEndpoint } = source
  const { grant_type, redirect_uri, ...granted } = grant
  const secrets = { ...granted, clientSecret }
  const { id, secret, login } = credentialsOf(source)
  const form = new URLSearchParams({ ...grant, ...id, resource, ...secret })
  const answer = await postToService(tokenEndpoint, form, { secrets, login }).catch((error) => {
    throw signInUnreachable(error)
  })
  const { res, json, error, reason } = answer
  const { data } = TokensSchema.safeParse(json)
  if (!res.ok || !data) {
    const isRefused = [400, 401].includes(res.status)
    throw signInError(`the server's sign-in refused (${reason})`, {
      signedOut: isRefused && SIGN_IN_ENDED.includes(error ?? ''),
      transient: !isRefused,
    })
  }
  return {
    ...source,
    scope: data.scope ?? source.scope,
    accessToken: data.access_token,
    // Only some services give a new one each time.
    refreshToken: data.refresh_token ?? source.refreshToken ?? null,
    expiresAt: endOf(data.expires_in),
  }
}

/** How the program tells a service which of its clients it is: in the form, or in a header. */
const credentialsOf = ({
  clientId,
  clientSecret,
  isSecretInHeader,
}: Registration): { id?: Texts; secret?: Texts; login?: Texts } => {
  if (clientSecret && isSecretInHeader) {
    const pair = [clientId, clientSecret].map(encodeURIComponent).join(':')
    return { login: { authorization: `Basic ${btoa(pair)}` } }
  }
  return {
    id: { client_id: clientId },
    ...(clientSecret && { secret: { client_secret: clientSecret } }),
  }
}

const endOf = (expiresIn: unknown) => {
  const seconds = Number.parseFloat(String(expiresIn))
  return Number.isFinite(seconds) ? Date.now() + seconds * 1000 : null
}

/** Renews a sign-in. Of a service that gives new refresh tokens, the old one is of no use afterwards. */
export const refresh = async (
  record: TokenRecord,
  client: HttpClient = {},
): Promise<TokenRecord> => {
  const { refreshToken } = record
  if (!refreshToken) {
    throw signInError('the sign-in has ended and cannot be renewed', { signedOut: true })
  }
  const grant = { grant_type: 'refresh_token', refresh_token: refreshToken }
  return sendThrough(client, () => requestTokens(record, grant))
}

export const isFresh = (
  { accessToken, expiresAt }: Pick<TokenRecord, 'accessToken' | 'expiresAt'>,
  now = Date.now(),
) => Boolean(accessToken) && (!expiresAt || expiresAt - REFRESH_SKEW_MS > now)

/** Withdraws a sign-in where it can be. Answers whether that worked, and never fails. */
export const revoke = async (record: TokenRecord, client: HttpClient = {}) => {
  const { revocationEndpoint, refreshToken, accessToken } = record
  if (!revocationEndpoint) return false
  const { id, secret, login } = credentialsOf(record)
  const form = new URLSearchParams({
    token: refreshToken || accessToken,
    token_type_hint: refreshToken ? 'refresh_token' : 'access_token',
    ...id,
    ...secret,
  })
  return sendThrough(client, () => postToService(revocationEndpoint, form, { login })).then(
    ({ res }) => res.ok,
    () => false,
  )
}
