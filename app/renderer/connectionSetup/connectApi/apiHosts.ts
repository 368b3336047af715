import { hostOf } from '../../../shared/address'
import { takesKey } from '../../../shared/definitions'
import { type ApiCard, type ApiOperation, apiCardOps } from './apiCard'

/** The key that the user has typed. Null where the API takes none, as a new draft may have found out. */
export const typedApiKey = ({ draft, key }: ApiCard) =>
  (takesKey(draft.api_auth) && key.trim()) || null

/** Whether the draft leaves out under which name the key is sent. */
export const lacksKeyPlace = ({ draft }: ApiCard) =>
  takesKey(draft.api_auth) && draft.api_auth !== 'bearer' && !draft.api_auth_param

const addressesOf = (baseUrl: string, ops: ApiOperation[]) => {
  const own = ops.map((op) => (op.enabled && op.baseUrl) || '')
  return [...new Set([baseUrl, ...own])].filter(hostOf)
}
const hostsOf = (addresses: string[]) => [...new Set(addresses.map(hostOf))]

/** The addresses that are called: that of the API, and those that ticked operations have of their own. */
export const calledAddresses = ({ baseUrl, parts }: ApiCard) =>
  addressesOf(
    baseUrl,
    parts.flatMap(({ ops }) => ops),
  )
/** The hosts that the key is sent to. */
export const apiCardHosts = (card: ApiCard) => hostsOf(calledAddresses(card))

/**
 * Whether the user has to give a key before the API can be called. The members of a project each add their own later,
 * and a saved key goes only to the hosts that it was saved for.
 */
export const lacksKey = (card: ApiCard) => {
  const { draft, target, existing } = card
  if (!takesKey(draft.api_auth) || typedApiKey(card) || target !== 'personal') return false
  if (!existing || !takesKey(existing.def.api_auth)) return true
  const { api_base_url, api_spec } = existing.def
  const known = hostsOf(addressesOf(api_base_url, apiCardOps(api_spec, existing.def)))
  return apiCardHosts(card).some((host) => !known.includes(host))
}
