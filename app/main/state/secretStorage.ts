import type { SafeStorage } from '../platform/platform'

type Dependencies = { safeStorage: SafeStorage; platform?: NodeJS.Platform }
export type SecretStorage = ReturnType<typeof createSecretStorage>

/** The one gate to the system's encryption. Secrets are kept as the hexadecimal text of their ciphertext. */
export const createSecretStorage = ({ safeStorage, platform = process.platform }: Dependencies) => {
  let available: boolean | undefined

  /** The system is asked once, since on macOS the question alone can make it ask the user. */
  const isAvailable = () => {
    available ??=
      safeStorage.isEncryptionAvailable() &&
      // This backend encrypts with a key that everybody knows.
      !(platform === 'linux' && safeStorage.getSelectedStorageBackend() === 'basic_text')
    return available
  }
  const requireSafeStorage = (what = 'the VelmoLink key') => {
    if (isAvailable()) return safeStorage
    throw new Error(`Secure key storage is unavailable on this system - cannot store ${what}.`)
  }
  return {
    requireSafeStorage,
    safeStorageAvailable: isAvailable,
    encryptSecret: (text: string, what?: string) =>
      requireSafeStorage(what).encryptString(text).toString('hex'),
    /** Works where nothing new can be stored, too. Fails where the system cannot decrypt. */
    readSecret: (hex: string) => safeStorage.decryptString(Buffer.from(hex, 'hex')),
  }
}
