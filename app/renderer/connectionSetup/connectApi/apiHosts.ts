import { hostOf } from '../../../shared/address'
import type { ApiDraft } from '../../../shared/records/connectorDraft'
import { type ApiCard, type ApiOperation, apiCardOps } from './apiCard'

export const takesKey = ({ api_auth }: Pick<ApiDraft, 'api_auth'>) =>
  ['bearer', 'header', 'query', 'body'].includes(api_auth)

/** Nothing where none is asked for any more. */
export const typedKey = ({ draft, key }: ApiCard) => (takesKey(draft) && key.trim()) || null

const addressesOf = (baseUrl: string, ops: ApiOperation[]) => {
  const own = ops.map((op) => (op.enabled && op.baseUrl) || '')
  return [...new Set([baseUrl, ...own])].filter(hostOf)
}
const hostsOf = (addresses: string[]) => [...new Set(addresses.map(hostOf))]

/** Where calls go: to the address of the API, and to those that ticked operations have of their own. */
export const calledAddresses = ({ baseUrl, parts }: ApiCard) =>
  addressesOf(
    baseUrl,
    parts.flatMap(({ ops }) => ops),
  )
/** Where the key is sent. */
export const apiCardHosts = (card: ApiCard) => hostsOf(calledAddresses(card))

/**
 * Whether the user has to give a key before they can call it. The members of a project each add their own later,
 * and one that is saved goes only to the hosts that it was saved for.
 */
export const lacksKey = (card: ApiCard) => {
  const { draft, target, existing } = card
  if (!takesKey(draft) || typedKey(card) || target !== 'personal') return false
  if (!existing || !takesKey(existing.def)) return true
  const { api_base_url, api_spec } = existing.def
  const known = hostsOf(addressesOf(api_base_url, apiCardOps(api_spec)))
  return apiCardHosts(card).some((host) => !known.includes(host))
}
