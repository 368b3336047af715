import { parseAddress } from '../../../shared/address'
import { changeTexts } from '../../../shared/changeTexts'
import { MASK, maskKeys, SHORTEST_SECRET } from '../../platform/keysInTexts'

/** "api_key", "exaApiKey", "access_token", and not "keywords". */
const KEY_NAME = /(key|token|secret|password|passwd|pwd|auth|signature|sig)$/i
/** Signs in a row that nobody could guess: ids are all digits and small letters, and names have blanks or hyphens. */
const UNGUESSABLE = /(?=[A-Za-z]{0,19}\d)(?=[A-Z\d]{0,19}[a-z])(?=[a-z\d]{0,19}[A-Z])[A-Za-z\d]{20}/
/** "OrderManagementServiceV2" has eight runs of one kind in 24 signs. A key of that length has about 15. */
const isName = (signs: string) => {
  const runs = signs.match(/[A-Z]+|[a-z]+|\d+/g) ?? []
  return runs.length < signs.length * 0.4
}
const isUnguessable = (part: string) =>
  part.split(/[^A-Za-z\d]/).some((signs) => UNGUESSABLE.test(signs) && !isName(signs))
/** Behind such a word, a path has the id of a document, which may look like a key. */
const DOCUMENTS = /^(documents|spreadsheets|presentations|forms|files|folders)$/i

/** The secret parts of an address that was given to one person alone. */
export const keysInAddress = (address: string) => {
  const url = parseAddress(address)
  if (!url) return []
  const { username, password, pathname, searchParams } = url
  const given = [...searchParams].filter(([name]) => KEY_NAME.test(name)).map(([, value]) => value)
  const path = pathname.split('/').filter((_, at, parts) => !DOCUMENTS.test(parts[at - 1] ?? ''))
  const unguessable = [...path, ...searchParams.values()].filter(isUnguessable)
  const keys = [username, password, ...given, ...unguessable]
  return keys.filter((key) => key.length >= SHORTEST_SECRET && key !== MASK)
}

/** An address as it may be shown. */
export const shownAddress = (address: string) => {
  const url = parseAddress(address)
  const keys = keysInAddress(address)
  if (!url || keys.length === 0) return address
  const { origin, pathname, search, hash } = url
  return origin + maskKeys(pathname + search + hash, keys)
}

/** Puts another address into all that is said of a connection. */
export const replaceAddress = <Said extends object>(said: Said, before: string, after: string) =>
  before === after ? said : changeTexts(said, (text) => (text === before ? after : text))

/** Whether an address was only shown, and lacks the key that it had. */
export const lacksKey = (address: string) =>
  [MASK, encodeURIComponent(MASK)].some((mask) => address.includes(mask))
