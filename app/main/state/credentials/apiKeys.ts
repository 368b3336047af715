import type { Credential } from '../../../shared/records/credential'
import { nameKey, normalizeName } from '../../../shared/sameName'
import type { Debug } from '../debugLog'
import { newRecordId } from '../recordId'
import {
  connectorHosts,
  isLogin,
  kindOf,
  publicEntry,
  type StoredCredential,
  withEntry,
} from './credentialEntries'
import type { CredentialFile } from './credentialFile'

/** A connection, and the hosts that it calls. */
type Connection = {
  ref: string
  hosts: string[]
  /** Those of its hosts that it calls without encryption. */
  clearHosts?: string[]
  label?: string
}
type KeyDraft = Connection & { secret: string; kind?: Credential['kind'] }
type Dependencies = { file: CredentialFile; debug?: Debug }

/** Each connection has a key or a sign-in, which goes to no host but those it was saved for. */
export const createApiKeys = ({ file, debug }: Dependencies) => {
  const apiKeyFor = async (owner: string, ref: string) => {
    const entry = findKey(await file.read(owner), ref)
    return entry ? publicEntry(entry) : null
  }
  /** Without a `kind`, a key and a sign-in are both welcome. */
  const readApiKey = async (
    owner: string,
    ref: string,
    host: string,
    kind?: Credential['kind'],
    /** Whether the key would go out without encryption, where others on the network can read it. */
    isInClear = false,
  ) => {
    const entry = findKey(await file.read(owner), ref)
    const isWanted = entry && (!kind || kindOf(entry) === kind)
    if (!isWanted || !connectorHosts(entry).includes(host)) return null
    const { value, hosts, clearHosts = [] } = file.open(owner, entry, 'readApiKey')
    if (!hosts) {
      await sealHosts(owner, entry, isInClear ? [host] : [])
      return value
    }
    return hosts.includes(host) && (!isInClear || clearHosts.includes(host)) ? value : null
  }
  /** Binds a key that an earlier version has saved to the hosts that its connection calls now. */
  const sealHosts = (owner: string, { id }: StoredCredential, clearHosts: string[]) =>
    file.change(owner, async (entries, write) => {
      const entry = entries.find((known) => known.id === id)
      if (!entry || entry.fromVersion1) return
      const { value, ...allowed } = file.open(owner, entry, 'readApiKey')
      const hosts = connectorHosts(entry)
      const secretHex = file.seal(owner, value, { hosts, clearHosts, ...allowed })
      await write(withEntry(entries, { ...entry, secretHex }))
    })

  const saveApiKey = async (owner: string, draft: KeyDraft) => {
    const { ref, hosts, clearHosts = [], label, secret, kind = 'apiKey' } = draft
    if (!ref || !hosts?.length || hosts.includes('') || !secret) {
      throw new Error('credentials.saveApiKey: ref, hosts and secret are required')
    }
    if (kindOf({ kind }) === 'login') {
      throw new Error('credentials.saveApiKey: kind must be apiKey or oauth')
    }
    await file.unlock()
    const name = `${normalizeName(label || ref)} ${kind === 'oauth' ? 'sign-in' : 'key'}`
    return file.change(owner, async (entries, write) => {
      const previous = findKey(entries, ref)
      const known = previous && kindOf(previous) === kind ? previous : null
      const others = entries.filter((entry) => entry !== previous)
      const entry: StoredCredential = {
        ...(known ?? { id: newRecordId('cred'), kind, name: freeName(others, name), ...BLANK }),
        connector: { ref, hosts, label: label || known?.connector?.label || '' },
        secretHex: file.seal(owner, secret, { hosts, clearHosts }),
        at: Date.now(),
      }
      await write(withEntry(known ? entries : others, entry))
      debug?.('credentials.saveApiKey', { replaced: previous !== undefined })
      return publicEntry(entry)
    })
  }

  /** Gives the key to a connection that was split off. Null when that calls a host that the key is not for. */
  const copyApiKey = async (
    owner: string,
    { fromRef, ...connection }: Connection & { fromRef: string },
  ) => {
    const source = findKey(await file.read(owner), fromRef)
    if (!source || kindOf(source) !== 'apiKey') return null
    const listed = connectorHosts(source)
    const { hosts, clearHosts = [] } = connection
    if (hosts.length === 0 || !hosts.every((host) => listed.includes(host))) return null
    const { value: secret, ...allowed } = file.open(owner, source, 'readApiKey')
    const isAllowed =
      hosts.every((host) => (allowed.hosts ?? listed).includes(host)) &&
      clearHosts.every((host) => (allowed.clearHosts ?? listed).includes(host))
    return isAllowed ? saveApiKey(owner, { ...connection, secret }) : null
  }

  /** Replaces the secret that the caller has read, or removes it. False if another one has taken its place. */
  const replaceApiKey = (
    owner: string,
    ref: string,
    { secret, next }: { secret: string; next: string | null },
  ) =>
    file.change(owner, async (entries, write) => {
      const entry = findKey(entries, ref)
      if (!entry) return false
      const { value, ...allowed } = file.open(owner, entry, 'readApiKey')
      if (value !== secret) return false
      const others = entries.filter((other) => other !== entry)
      const renewed = next && {
        ...entry,
        secretHex: file.seal(owner, next, allowed),
        at: Date.now(),
      }
      await write(renewed ? withEntry(entries, renewed) : others)
      return true
    })

  /** Gives a connection what was saved for another one, in the place of what it had. */
  const moveApiKey = (owner: string, { fromRef, ref }: { fromRef: string; ref: string }) =>
    file.change(owner, async (entries, write) => {
      const moved = findKey(entries, fromRef)
      if (!moved?.connector) return
      const previous = findKey(entries, ref)
      const isSameKind = previous && kindOf(previous) === kindOf(moved)
      const { id, name } = isSameKind ? previous : moved
      const entry = { ...moved, id, name, connector: { ...moved.connector, ref } }
      const others = entries.filter((other) => other !== moved)
      if (previous) others.splice(others.indexOf(previous), 1, entry)
      else others.push(entry)
      await write(others)
    })

  return { saveApiKey, copyApiKey, moveApiKey, apiKeyFor, readApiKey, replaceApiKey }
}

/** Only logins have these. */
const BLANK = { site: '', username: '', pins: [] }

const findKey = (entries: StoredCredential[], ref: string) =>
  entries.find((entry) => !isLogin(entry) && entry.connector?.ref === ref)

const freeName = (entries: StoredCredential[], name: string) => {
  const taken = new Set(entries.map((entry) => nameKey(entry.name)))
  let free = name
  for (let number = 2; taken.has(nameKey(free)); number++) free = `${name} ${number}`
  return free
}
