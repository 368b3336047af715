import type { LoginDraft, Pin } from '../../../shared/records/credential'
import { normalizeName, sameName } from '../../../shared/sameName'
import type { Debug } from '../debugLog'
import { newRecordId } from '../recordId'
import { createApiKeys } from './apiKeys'
import {
  findLogin,
  isLogin,
  publicEntry,
  type StoredCredential,
  type StoredPin,
  withEntry,
} from './credentialEntries'
import { createCredentialFile, type SecretBox } from './credentialFile'
import { namesTextFrom, plannerIndexFrom } from './loginBlocks'
import { findCalled } from './loginMatches'
import { type Destination, normalizePin, samePin } from './loginPins'
import { createSeals } from './seals'

export { createSecretBox } from './credentialFile'
export { findForService, siteForLabelUrl } from './loginMatches'
export { describePin, normalizePin, pinMatches } from './loginPins'

type Dependencies = { userDataPath: string; debug?: Debug; secretBox: SecretBox }
export type Credentials = ReturnType<typeof createCredentialsController>

/** The user's logins and the keys of their connections. Only `read` and `readApiKey` give a value away. */
export const createCredentialsController = ({ userDataPath, debug, secretBox }: Dependencies) => {
  const file = createCredentialFile({ userDataPath, debug, secretBox })
  const seals = createSeals(secretBox)

  const list = async (owner: string) => (await file.read(owner)).map(publicEntry)
  const listLogins = async (owner: string) =>
    (await file.read(owner)).filter(isLogin).map(publicEntry)
  /** Answers a login with the windows that its user has allowed, and none that somebody has written into the file. */
  const find = async (owner: string, name: string) => {
    const login = findCalled((await file.read(owner)).filter(isLogin), name)
    if (!login) return null
    const isSealed = (pin: StoredPin) => seals.fits(pin.seal, pinText(owner, login.id, pin))
    return publicEntry({ ...login, pins: login.pins.filter(isSealed) })
  }
  /** Answers the password too. */
  const read = async (owner: string, name: string) => {
    const login = findLogin(await file.read(owner), name)
    return login ? { ...publicEntry(login), value: file.open(owner, login, 'read').value } : null
  }

  /** The login that a draft changes. Undefined for a new one. Fails where there can be neither. */
  const findChanged = (entries: StoredCredential[], { id, name, secret }: LoginDraft) => {
    const known = id
      ? entries.find((entry) => isLogin(entry) && entry.id === id)
      : findLogin(entries, name)
    if (id && !known) throw new Error('credentials.save: no such credential')
    if (!known && !secret) throw new Error('credentials.save: secret is required')
    if (entries.some((other) => other !== known && sameName(other.name, name))) {
      throw new Error(`credentials.save: "${name}" is already saved`)
    }
    return known
  }
  /** Changes the login with this id or, without one, of this name. If there is none of the name, it is new. */
  const save = async (owner: string, draft: LoginDraft) => {
    const { site, username, secret } = draft
    const name = normalizeName(draft.name)
    if (!name) throw new Error('credentials.save: name is required')
    if (secret) await file.unlock()
    return file.change(owner, async (entries, write) => {
      const known = findChanged(entries, { ...draft, name })
      const before = known ?? { id: newRecordId('cred'), ...BLANK_LOGIN }
      const value = secret && {
        secretHex: file.seal(owner, secret, { login: before.id }),
        isBound: true as const,
      }
      const login: StoredCredential = {
        ...before,
        name,
        ...(site !== undefined && { site: site?.trim() ?? '' }),
        ...(username !== undefined && { username: username?.trim() ?? '' }),
        ...value,
        at: Date.now(),
      }
      const saved = withEntry(entries, login)
      await write(saved)
      debug?.('credentials.save', {
        replaced: known !== undefined,
        rotated: Boolean(secret),
        count: saved.length,
      })
      return publicEntry(login)
    })
  }

  const remove = (owner: string, id: string) =>
    file.change(owner, async (entries, write) => {
      const left = entries.filter((entry) => entry.id !== id)
      if (left.length === entries.length) return { removed: false }
      await write(left)
      debug?.('credentials.remove', { count: left.length })
      return { removed: true }
    })

  const addPin = async (owner: string, id: string, where: Destination) => {
    const pin = normalizePin(where)
    if (!pin) return { added: false }
    const seal = await seals.startSealing()
    const add = (pins: StoredPin[]) => {
      const at = pins.findIndex((known) => samePin(known, pin))
      // A window keeps the spelling that its user knows.
      const shown = pins[at] ?? pin
      const sealed = { ...shown, seal: seal(pinText(owner, id, shown)) }
      return pins.toSpliced(at < 0 ? pins.length : at, 1, sealed)
    }
    return { added: await changePins(owner, id, add, 'credentials.pin') }
  }
  const removePin = async (owner: string, id: string, where: Destination) => {
    const pin = normalizePin(where)
    if (!pin) return { removed: false }
    const drop = (pins: StoredPin[]) => pins.filter((known) => !samePin(known, pin))
    return { removed: await changePins(owner, id, drop, 'credentials.unpin') }
  }
  /** Whether a pin came or went. */
  const changePins = (
    owner: string,
    id: string,
    edit: (pins: StoredPin[]) => StoredPin[],
    tag: string,
  ) =>
    file.change(owner, async (entries, write) => {
      const entry = entries.find((known) => known.id === id)
      if (!entry) return false
      const pins = edit(entry.pins)
      await write(withEntry(entries, { ...entry, pins }))
      if (pins.length === entry.pins.length) return false
      debug?.(tag, { pins: pins.length })
      return true
    })

  return {
    list,
    listLogins,
    find,
    read,
    save,
    remove,
    addPin,
    removePin,
    countOthers: file.countOthers,
    namesText: async (owner: string) => namesTextFrom(await listLogins(owner)),
    plannerText: async (owner: string) => plannerIndexFrom(await listLogins(owner)),
    ...createApiKeys({ file, debug }),
    seals,
    secretBox,
    hold: file.hold,
    letGo: file.letGo,
    paths: { storePath: file.path },
  }
}

const pinText = (owner = '', id: string, { app, title }: Pin) => ['pin', owner, id, app, title]

const BLANK_LOGIN = { name: '', site: '', username: '', secretHex: '', pins: [] }
