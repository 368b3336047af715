import { inPlainLetters } from '../../../shared/asRead'
import { LETTER_OF_WORD } from '../../../shared/letterOfWord'
import type { Credential } from '../../../shared/records/credential'
import { nameKey } from '../../../shared/sameName'

/** Shorter names turn up in other texts by chance. */
const MIN_MENTIONED_NAME_CHARS = 3

type Login = Pick<Credential, 'name'> & Partial<Pick<Credential, 'site'>>

/** The login that a model means when it asks the user to sign in to a service, or null. */
export const findForService = <Entry extends Login>(entries: Entry[], service?: string | null) => {
  const text = keyAsRead(service)
  if (!text) return null
  // "GitHub work" is not the login "GitHub", though its name holds that.
  const isMeant = ({ name, site }: Login) => isMentioned(keyAsRead(name), text) || isAt(site, text)
  return findCalled(entries, service) ?? entries.find(isMeant) ?? null
}

/** The login that a model calls so. Models write names as they read on the screen: "Mom's" for "Mom’s". */
export const findCalled = <Entry extends Login>(entries: Entry[], called?: string | null) =>
  entries.find(({ name }) => nameKey(name) === nameKey(called)) ??
  entries.find(({ name }) => keyAsRead(name) === keyAsRead(called))
const keyAsRead = (name?: string | null) => nameKey(inPlainLetters(name ?? ''))

const isMentioned = (name: string, text: string) =>
  name.length >= MIN_MENTIONED_NAME_CHARS && hasWord(text, name)

/** Other letters than those of English may follow: many languages inflect names. */
const hasWord = (text: string, word: string) => {
  for (let at = text.indexOf(word); at >= 0; at = text.indexOf(word, at + 1)) {
    const [before = '', after = ''] = [text[at - 1], text[at + word.length]]
    if (!LETTER.test(before) && !/[a-z0-9]/.test(after)) return true
  }
  return false
}
const LETTER = new RegExp(LETTER_OF_WORD, 'v')

/** Netflix.com is not x.com, and Box is not dropbox.com. */
const isAt = (recordedSite = '', text: string) => {
  const site = keyAsRead(recordedSite)
  return site !== '' && (hasWord(site, text) || hasWord(text, hostPart(site) || site))
}

/** Models take a login's name for a web address. Answers the login that is meant by such an address, or null. */
export const siteForLabelUrl = (entries: Login[], url: string) => {
  const host = hostPart(url.trim().toLowerCase()).replace(/^www\./, '')
  const [label] = host.split('.', 1)
  const isLabel = ({ name, site = '' }: Login) => {
    const word = nameKey(name).replaceAll(' ', '')
    const isOwnSite = site.toLowerCase().includes(host)
    return word !== '' && !isOwnSite && (word === host || word === label)
  }
  const login = entries.find((entry) => entry.site?.trim() && isLabel(entry))
  return login?.site ? { name: login.name, site: login.site.trim() } : null
}

const hostPart = (address: string) =>
  address.replace(/^[a-z][a-z0-9+.-]*:\/\//, '').replace(/[/:?#].*$/s, '')
