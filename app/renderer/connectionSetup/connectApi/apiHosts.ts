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
  const own = ops.map((op) => op.baseUrl ?? '')
  return [...new Set([baseUrl, ...own])].filter(hostOf)
}
const operationsOf = ({ parts }: ApiCard) => parts.flatMap(({ ops }) => ops)

/** The address of the API, and those that operations have of their own, whether they are ticked yet or not. */
export const knownAddresses = (card: ApiCard) => addressesOf(card.baseUrl, operationsOf(card))

/** No call is made of an operation without a tick. */
const isCalled = ({ enabled }: ApiOperation) => enabled
const calledAddresses = (card: ApiCard) =>
  addressesOf(card.baseUrl, operationsOf(card).filter(isCalled))

/** The hosts that the key is sent to. */
export const apiCardHosts = (card: ApiCard) => [...new Set(calledAddresses(card).map(hostOf))]

/**
 * Whether the user has to give a key before the API can be called. The members of a project each add their own later,
 * and a saved key goes only to the hosts that it was saved for, and not without encryption if it was saved for that.
 */
export const lacksKey = (card: ApiCard) => {
  const { draft, target, existing } = card
  if (!takesKey(draft.api_auth) || typedApiKey(card) || target !== 'personal') return false
  if (!existing || !takesKey(existing.def.api_auth)) return true
  const { api_base_url, api_spec } = existing.def
  const before = addressesOf(api_base_url, apiCardOps(api_spec, existing.def).filter(isCalled))
  const known = before.map(originOf)
  const isKnown = (origin: string) =>
    known.includes(origin) || known.includes(origin.replace('https:', 'http:'))
  return !calledAddresses(card).map(originOf).every(isKnown)
}
const originOf = (address: string) => new URL(address).origin
