import type { SafeStorage } from '../platform/platform'
import { SECRETS_LOCKED } from '../platform/secretsLocked'

/** How often somebody looks whether the user has unlocked their secrets for another program. */
const LOOK_MS = 5000

type Dependencies = { safeStorage: SafeStorage }
export type SecretStorage = ReturnType<typeof createSecretStorage>
/** What the stores of secrets use. Only some systems have secrets that the user has to unlock. */
export type Secrets = Pick<SecretStorage, 'encryptSecret' | 'readSecret'> &
  Partial<Pick<SecretStorage, 'safeStorageAvailable' | 'isLocked' | 'unlock' | 'waitForUnlock'>>

/** The one gate to the system's encryption. Secrets are kept as the hexadecimal text of their ciphertext. */
export const createSecretStorage = ({ safeStorage }: Dependencies) => {
  let available: boolean | undefined

  /** The system is asked once, since on macOS the question alone can make it ask the user. */
  const isAvailable = (platform: NodeJS.Platform = process.platform) => {
    available ??=
      safeStorage.isEncryptionAvailable() &&
      // This backend encrypts with a key that everybody knows.
      !(platform === 'linux' && safeStorage.getSelectedStorageBackend() === 'basic_text')
    return available
  }
  const requireSafeStorage = (what = 'the VelmoLink key', platform?: NodeJS.Platform) => {
    if (isAvailable(platform)) return safeStorage
    throw new Error(`Secure key storage is unavailable on this system - cannot store ${what}.`)
  }
  const isLocked = () => safeStorage.isLocked?.() ?? false
  const listeners: (() => void)[] = []
  let looking: NodeJS.Timeout | undefined
  /**
   * To be called when something could not be read. The user is not asked again, but may unlock it for another program.
   */
  const waitForUnlock = () => {
    looking ??= setInterval(() => {
      if (isLocked()) return
      clearInterval(looking)
      looking = undefined
      for (const listener of listeners) listener()
    }, LOOK_MS).unref()
  }

  return {
    requireSafeStorage,
    safeStorageAvailable: () => isAvailable(),
    encryptSecret: (text: string, what?: string) =>
      requireSafeStorage(what).encryptString(text).toString('hex'),
    /** Works where nothing new can be stored, too. Fails where the system cannot decrypt, and asks the user nothing. */
    readSecret: (hex: string) => {
      if (isLocked()) throw new Error(SECRETS_LOCKED)
      return safeStorage.decryptString(Buffer.from(hex, 'hex'))
    },
    /** Whether nothing can be read until the user has unlocked it. */
    isLocked,
    /** Lets the user unlock it, where it is locked. Fails if they do not. */
    unlock: async () => {
      if (isAvailable()) await safeStorage.unlock?.()
    },
    waitForUnlock,
    /** Hears that what could not be read can be read now. */
    onUnlocked: (listener: () => void) => listeners.push(listener),
  }
}
