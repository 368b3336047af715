import { expect, test, vi } from 'vitest'
import { createSafeStorage } from '../platform/linux/keyring/safeStorage'
import type { SafeStorage } from '../platform/platform'
import { createSecretStorage } from './secretStorage'

const GATE_ERROR = 'Secure key storage is unavailable on this system - cannot store'

const pretendSafeStorage = (isAvailable: boolean, backend: string) => {
  const asked: string[] = []
  const safeStorage: SafeStorage = {
    isEncryptionAvailable: () => {
      asked.push('available')
      return isAvailable
    },
    getSelectedStorageBackend: () => {
      asked.push('backend')
      return backend
    },
    encryptString: (text) => Buffer.from(text),
    decryptString: (encrypted) => encrypted.toString(),
  }
  return { safeStorage, asked }
}

test.each([
  { platform: 'linux', isAvailable: true, backend: 'gnome_libsecret', expected: true },
  { platform: 'linux', isAvailable: true, backend: 'basic_text', expected: false },
  { platform: 'linux', isAvailable: false, backend: 'gnome_libsecret', expected: false },
  { platform: 'darwin', isAvailable: true, backend: 'basic_text', expected: true },
  { platform: 'win32', isAvailable: false, backend: '', expected: false },
] as const)(
  'on $platform with $isAvailable and "$backend" the gate says $expected',
  ({ platform, isAvailable, backend, expected }) => {
    const { safeStorage, asked } = pretendSafeStorage(isAvailable, backend)
    const { requireSafeStorage, encryptSecret, readSecret, safeStorageAvailable } =
      createSecretStorage({ safeStorage })
    const pass = () => requireSafeStorage('saved credentials', platform)
    if (expected) expect(pass()).toBe(safeStorage)
    else expect(pass).toThrow(`${GATE_ERROR} saved credentials.`)
    // The first answer holds, wherever this test runs.
    if (expected) expect(encryptSecret('Jö')).toBe('4ac3b6')
    else expect(() => encryptSecret('Jö')).toThrow(`${GATE_ERROR} the VelmoLink key.`)
    expect(safeStorageAvailable()).toBe(expected)
    expect(readSecret('4ac3b6')).toBe('Jö')
    expect(asked.filter((question) => question === 'available')).toHaveLength(1)
    expect(asked.includes('backend')).toBe(platform === 'linux' && isAvailable)
  },
)

test('a session without a keyring stores nothing, rather than where it would not last', () => {
  process.env.DBUS_SESSION_BUS_ADDRESS = 'unix:path=/nowhere'
  const options = { getName: () => 'Test', unlocker: 'dist/unlockKeyring.js' }
  const { encryptSecret } = createSecretStorage({ safeStorage: createSafeStorage(options) })
  expect(() => encryptSecret('secret')).toThrow(`${GATE_ERROR} the VelmoLink key.`)
})

test('whoever could not read a secret hears that the user has unlocked it elsewhere', () => {
  vi.useFakeTimers()
  let isLocked = true
  const { safeStorage } = pretendSafeStorage(true, '')
  const secrets = createSecretStorage({
    safeStorage: { ...safeStorage, isLocked: () => isLocked },
  })
  const listener = vi.fn()
  secrets.onUnlocked(listener)
  secrets.waitForUnlock()
  secrets.waitForUnlock()
  vi.advanceTimersByTime(60_000)
  expect(listener).not.toHaveBeenCalled()
  isLocked = false
  vi.advanceTimersByTime(60_000)
  expect(listener).toHaveBeenCalledOnce()
  vi.useRealTimers()
})
