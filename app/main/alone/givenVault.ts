import type { SecretBox } from '../state/credentials/credentialFile'
import type { Credentials } from '../state/credentials/credentials'
import { createSeals } from '../state/credentials/seals'

type Simple = 'saveApiKey' | 'readApiKey' | 'apiKeyFor' | 'remove'

/** Where a script keeps the keys of connections. */
export type GivenVault = Pick<Credentials, Simple> & Partial<Credentials>

const refuse = () => {
  throw new Error('This vault encrypts nothing else')
}
/** What the user allows then counts until the script ends. */
const NO_SECRET_BOX: SecretBox = { encrypt: refuse, decrypt: refuse, isAvailable: () => false }

/** Makes a script's vault whole, which may do no more than keep keys. */
export const vaultOf = (vault: GivenVault) => {
  const replaceApiKey: Credentials['replaceApiKey'] = async (owner, ref, { secret, next }) => {
    const entry = await vault.apiKeyFor(owner, ref)
    const { hosts = [], label } = entry?.connector ?? {}
    const [host = ''] = hosts
    if (!entry || (await vault.readApiKey(owner, ref, host)) !== secret) return false
    if (next) await vault.saveApiKey(owner, { ref, hosts, label, secret: next, kind: entry.kind })
    else await vault.remove(owner, entry.id)
    return true
  }
  const { secretBox = NO_SECRET_BOX } = vault
  return { secretBox, seals: createSeals(secretBox), replaceApiKey, ...vault }
}
