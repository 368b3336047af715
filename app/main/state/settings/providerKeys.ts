import { z } from 'zod'
import { lookUp } from '../../../shared/lookUp'
import type { NonSecretSettings } from '../../../shared/records/settings'
import { type Debug, summarizeError } from '../debugLog'
import type { KeyValueFile } from '../files/keyValueFile'
import type { Secrets } from '../secretStorage'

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

/** Who is signed in, and what goes with them. */
export type AccountFields = Pick<NonSecretSettings, 'velmoAccountEmail' | 'autonomousMode'>
type Dependencies = {
  file: KeyValueFile<Keys & AccountFields>
  secretStorage: Secrets
  debug?: Debug
}

/** The keys of the model providers and of the hosted account, encrypted among the settings. */
export const createProviderKeys = ({ file, secretStorage, debug }: Dependencies) => {
  /** The keys that were there when they were last needed, and could not be read though nothing is locked. */
  const unreadable = new Set<KeyPlace>()
  let question: Promise<void> | undefined

  const store = ({ encrypted, plain, what }: KeyPlace, key: string, account?: AccountFields) => {
    const hex = key && secretStorage.encryptSecret(key, what)
    file.set({ ...account, [encrypted]: hex, ...(plain && { [plain]: '' }) })
  }
  const plainKeyOf = ({ encrypted, plain }: KeyPlace) => {
    const keys = file.get()
    return plain && !keys[encrypted] ? keys[plain] : ''
  }

  const encryptPlainKeys = () => {
    for (const place of Object.values(KEY_PLACES)) {
      const key = plainKeyOf(place)
      // There is no window yet in which the user could see why they are asked.
      if (key && !secretStorage.isLocked?.()) store(place, key)
    }
  }
  try {
    encryptPlainKeys()
  } catch (error) {
    // The keys stay usable, and the next start tries again.
    debug?.('settings.plainKeysKept', summarizeError(error))
  }

  /** Only whoever needs a key waits for the user to unlock it. The user is asked once in each start. */
  const readKey = async (hex: string) => {
    if (secretStorage.isLocked?.()) {
      question ??= secretStorage.unlock?.()
      await question
    }
    return secretStorage.readSecret(hex)
  }
  const getApiKey = async (provider: string) => {
    const place = placeOf(provider)
    const hex = file.get()[place.encrypted]
    if (!hex) return plainKeyOf(place)
    try {
      const key = await readKey(hex)
      unreadable.delete(place)
      return key
    } catch (error) {
      // The key stays stored, since the system may let it be read another time.
      debug?.('settings.keyUnreadable', { provider, ...summarizeError(error) })
      // A user whose keys are locked has them all the same.
      if (secretStorage.isLocked?.()) {
        secretStorage.waitForUnlock?.()
        unreadable.delete(place)
      } else unreadable.add(place)
      return ''
    }
  }
  /**
   * An empty key removes the stored one, which needs no encryption. The account whose key it is comes in the same write:
   * a key without its e-mail, or an e-mail without its key, would show the chats to somebody else if the program ended
   * in between.
   */
  const setApiKey = async (provider: string, key?: string | null, account?: AccountFields) => {
    if (key) await secretStorage.unlock?.()
    const place = placeOf(provider)
    store(place, key ?? '', account)
    unreadable.delete(place)
    return { storedIn: 'settings.json (encrypted)' }
  }
  /** Asks the user again to unlock a key that they have left locked. Fails if they leave it so. */
  const unlockApiKey = async (provider: string) => {
    const isStored = file.get()[placeOf(provider).encrypted] !== ''
    if (isStored && secretStorage.isLocked?.()) await secretStorage.unlock?.()
  }
  const hasApiKey = (provider: string) => {
    const place = placeOf(provider)
    return Boolean(file.get()[place.encrypted] || plainKeyOf(place))
  }
  const hasUsableKey = (provider: string) =>
    hasApiKey(provider) && !unreadable.has(placeOf(provider))
  const listProviders = () => Object.keys(KEY_PLACES).filter(hasUsableKey)
  const isVelmoSignedIn = () => hasUsableKey('velmolink')

  return { getApiKey, unlockApiKey, setApiKey, hasApiKey, listProviders, isVelmoSignedIn }
}
