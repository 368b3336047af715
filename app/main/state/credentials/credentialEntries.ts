import { z } from 'zod'
import { listOf } from '../../../shared/lists'
import type { Credential, Pin } from '../../../shared/records/credential'
import { sameName } from '../../../shared/sameName'

/** The seal tells what the user has allowed from what somebody has written there. */
export type StoredPin = Pin & { seal?: string }

/** An entry as it lies in the file. A login has no kind, and earlier versions left more out. */
export type StoredCredential = {
  id: string
  kind?: Credential['kind']
  name: string
  site: string
  username: string
  /** The encrypted value. */
  secretHex: string
  pins: StoredPin[]
  connector?: { ref: string; label?: string; hosts?: string[]; host?: string }
  at: number
  /** The value may still be the one of version 1, which did not seal it to its account. */
  fromVersion1?: true
  /** The value of a login opens for no other entry. Earlier versions did not see to that. */
  isBound?: true
}

const text = z.string().catch('')
const pin = z.object({ app: text, title: text, seal: z.string().optional().catch(undefined) })
const LabelsSchema = z.object({ site: text, username: text, pins: listOf(pin) })

/** Adds what earlier versions left out of an entry, or somebody has written there in another form. */
export const completeEntry = (entry: StoredCredential) =>
  Object.assign(entry, LabelsSchema.parse(entry))

/** A copy of an entry without its value. */
export const publicEntry = (entry: StoredCredential): Credential => {
  const { id, name, site, username, pins, connector, at } = entry
  const shown = {
    id,
    kind: kindOf(entry),
    name,
    site,
    username,
    pins: pins.map(({ app, title }) => ({ app, title })),
  }
  if (!connector) return { ...shown, at }
  const { ref, label = '' } = connector
  return { ...shown, connector: { ref, label, hosts: connectorHosts(entry) }, at }
}

/** Where a key or sign-in may be sent. */
export const connectorHosts = ({ connector }: StoredCredential) =>
  connector?.hosts ?? (connector?.host ? [connector.host] : [])

export const kindOf = ({ kind }: Pick<StoredCredential, 'kind'>): Credential['kind'] =>
  kind === 'apiKey' || kind === 'oauth' ? kind : 'login'
export const isLogin = (entry: StoredCredential) => kindOf(entry) === 'login'

export const findLogin = (entries: StoredCredential[], name: string) =>
  entries.find((entry) => isLogin(entry) && sameName(entry.name, name))

/** A changed entry keeps its place, and a new one comes last. */
export const withEntry = (entries: StoredCredential[], entry: StoredCredential) =>
  entries.some(({ id }) => id === entry.id)
    ? entries.map((other) => (other.id === entry.id ? entry : other))
    : [...entries, entry]
