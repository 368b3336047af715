import { z } from 'zod'
import { lookUp } from '../../../shared/lookUp'
import { type Debug, summarizeError } from '../debugLog'
import type { KeyValueFile } from '../files/keyValueFile'
import type { SecretStorage } from '../secretStorage'

/** Empty without a key. */
const kept = z.string().catch('')
export const KeysSchema = z.object({
  openaiApiKeyEncrypted: kept,
  anthropicApiKeyEncrypted: kept,
  metaApiKeyEncrypted: kept,
  velmoApiKeyEncrypted: kept,
  openaiApiKey: kept,
  anthropicApiKey: kept,
  metaApiKey: kept,
})
type Keys = z.infer<typeof KeysSchema>
type KeyField = keyof Keys
type KeyPlace = {
  encrypted: KeyField
  /** Earlier versions kept the key here in plain text. */
  plain?: KeyField
  /** The user reads this when it cannot be stored. */
  what: string
}
/** Any other provider speaks OpenAI's protocol, and shares its place. */
const KEY_PLACES: Readonly<Record<string, KeyPlace> & { openai: KeyPlace }> = {
  velmolink: { encrypted: 'velmoApiKeyEncrypted', what: 'the VelmoLink key' },
  openai: { encrypted: 'openaiApiKeyEncrypted', plain: 'openaiApiKey', what: 'the OpenAI key' },
  anthropic: {
    encrypted: 'anthropicApiKeyEncrypted',
    plain: 'anthropicApiKey',
    what: 'the Anthropic key',
  },
  meta: { encrypted: 'metaApiKeyEncrypted', plain: 'metaApiKey', what: 'the Meta key' },
}
const placeOf = (provider: string) => lookUp(KEY_PLACES, provider) ?? KEY_PLACES.openai

type Dependencies = {
  file: KeyValueFile<Keys>
  secretStorage: Pick<SecretStorage, 'encryptSecret' | 'readSecret'>
  debug?: Debug
}

/** The keys of the model providers and of the hosted account, encrypted among the settings. */
export const createProviderKeys = ({ file, secretStorage, debug }: Dependencies) => {
  let velmoKeyUnreadable = false

  const store = ({ encrypted, plain, what }: KeyPlace, key: string) => {
    const hex = key && secretStorage.encryptSecret(key, what)
    file.set({ [encrypted]: hex, ...(plain && { [plain]: '' }) })
  }
  const plainKeyOf = ({ encrypted, plain }: KeyPlace) => {
    const keys = file.get()
    return plain && !keys[encrypted] ? keys[plain] : ''
  }

  const encryptPlainKeys = () => {
    for (const place of Object.values(KEY_PLACES)) {
      const key = plainKeyOf(place)
      if (key) store(place, key)
    }
  }
  try {
    encryptPlainKeys()
  } catch (error) {
    // They stay usable, and the next start tries again.
    debug?.('settings.plainKeysKept', summarizeError(error))
  }

  const getApiKey = async (provider: string) => {
    const place = placeOf(provider)
    const hex = file.get()[place.encrypted]
    if (!hex) return plainKeyOf(place)
    const isVelmoKey = place === KEY_PLACES.velmolink
    try {
      const key = secretStorage.readSecret(hex)
      if (isVelmoKey) velmoKeyUnreadable = false
      return key
    } catch (error) {
      // It stays stored, since the system may let it be read another time.
      debug?.('settings.keyUnreadable', { provider, ...summarizeError(error) })
      if (isVelmoKey) velmoKeyUnreadable = true
      return ''
    }
  }
  /** An empty key removes the stored one, which needs no encryption. */
  const setApiKey = async (provider: string, key?: string | null) => {
    store(placeOf(provider), key ?? '')
    if (provider === 'velmolink') velmoKeyUnreadable = false
    return { storedIn: 'settings.json (encrypted)' }
  }
  const hasApiKey = (provider: string) => {
    const place = placeOf(provider)
    return Boolean(file.get()[place.encrypted] || plainKeyOf(place))
  }
  const listProviders = () => Object.keys(KEY_PLACES).filter(hasApiKey)
  const isVelmoSignedIn = () => hasApiKey('velmolink') && !velmoKeyUnreadable

  return { getApiKey, setApiKey, hasApiKey, listProviders, isVelmoSignedIn }
}
