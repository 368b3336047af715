import { afterAll, beforeAll, expect, test } from 'vitest'
import { startBusService } from '../../../../testing/desktop/startBusService'
import {
  startVirtualDesktop,
  type VirtualDesktop,
} from '../../../../testing/desktop/startVirtualDesktop'
import { waitUntil } from '../../../../testing/waitUntil'
import { openEntry } from './keyringEntry'
import { createSafeStorage } from './safeStorage'

const REFUSAL = 'Secure key storage is unavailable: unlock your keyring and try again.'
const secret = 'päss wörd'

let desktop: VirtualDesktop
beforeAll(async () => {
  desktop = await startVirtualDesktop()
  Object.assign(process.env, desktop.env)
})
afterAll(() => desktop.end())

/** Opens the storage anew, as each start of the program does. */
const open = (name: string, waitForUserMs?: number) =>
  createSafeStorage({ getName: () => name, unlocker: 'dist/unlockKeyring.js', waitForUserMs })

/** A busy desktop misses a key now and then, and so the question is answered until it is gone. */
const answerQuestion = (text: string, key: string) =>
  desktop.ask(
    'sh',
    '-c',
    `find_question() { xdotool search --onlyvisible --class gcr-prompter; }
    # After a test that has failed, it ends with the display.
    until find_question; do xset q || exit; sleep 0.1; done
    while find_question; do
      # It would wait for ever for a window that has just gone.
      timeout 3 xdotool search --onlyvisible --class gcr-prompter windowactivate --sync
      # In the same call as a search it would press no keys, only send the window made-up ones.
      xdotool key ctrl+a; xdotool type "${text}"; xdotool key ${key}
      for check in $(seq 30); do find_question || break; sleep 0.1; done
    done`,
  )
const unlock = () => answerQuestion(desktop.keyring.password, 'Return')
const refuse = () => answerQuestion('', 'Escape')

test('what was encrypted opens at the next start, for the same program and unchanged only', () => {
  const encrypted = open('Mine').encryptString(secret)
  expect(encrypted.includes(secret)).toBe(false)
  expect(open('Mine').decryptString(encrypted)).toBe(secret)
  expect(open('Mine').encryptString(secret)).not.toEqual(encrypted)
  expect(() => open('Other').decryptString(encrypted)).toThrow(REFUSAL)
  const foreign = [Buffer.from(encrypted).reverse(), encrypted.subarray(0, -1), Buffer.alloc(4)]
  for (const bytes of foreign) {
    expect(() => open('Mine').decryptString(bytes)).toThrow()
  }
})

test('while the keyring is locked, nothing but "unlock" asks its user or waits for them', async () => {
  const known = open('Mine')
  const encrypted = known.encryptString(secret)
  await desktop.keyring.lock()
  const { isEncryptionAvailable, encryptString, decryptString } = open('Mine')
  expect(isEncryptionAvailable()).toBe(true)
  expect(() => decryptString(encrypted)).toThrow(REFUSAL)
  expect(() => encryptString(secret)).toThrow(REFUSAL)
  // Whoever has read the key already needs no keyring.
  await known.unlock?.()
  const later = known.encryptString('later')
  expect(await desktop.ask('wmctrl', '-l')).toBe('')

  await desktop.keyring.restart()
  expect([encrypted, later].map(decryptString)).toEqual([secret, 'later'])
})

test('the user unlocks the keyring when asked, or later, and the key is still the same', async () => {
  const encrypted = open('Mine').encryptString(secret)
  await desktop.keyring.lock()
  const { isLocked, unlock: askUser, decryptString } = open('Mine')
  expect(isLocked?.()).toBe(true)
  const refused = refuse()
  const refusals = await Promise.allSettled([askUser?.(), askUser?.()])
  expect(refusals).toMatchObject([{ reason: { message: REFUSAL } }, { status: 'rejected' }])
  await refused

  const unlocked = unlock()
  await askUser?.()
  await unlocked
  expect([isLocked?.(), decryptString(encrypted)]).toEqual([false, secret])

  await desktop.keyring.lock()
  const impatient = open('Mine', 2000)
  await expect(impatient.unlock?.()).rejects.toThrow(REFUSAL)
  await unlock()
  await waitUntil('the question is gone', async () => !(await desktop.ask('wmctrl', '-l')))
  expect(impatient.decryptString(encrypted)).toBe(secret)
})

test('a user without a keyring chooses a password for one, and it keeps the key', async () => {
  const before = open('Mine').encryptString(secret)
  await desktop.keyring.remove()
  const { isLocked, unlock: askUser, encryptString, decryptString } = open('Mine')
  // What was encrypted is lost with the keyring. Nobody is asked for a new one because of it.
  expect(() => decryptString(before)).toThrow(REFUSAL)
  expect([isLocked?.(), await desktop.ask('wmctrl', '-l')]).toEqual([false, ''])

  const { password } = desktop.keyring
  const chosen = answerQuestion(`${password}\t${password}`, 'Return')
  await askUser?.()
  await chosen
  expect(open('Mine').decryptString(encryptString(secret))).toBe(secret)
})

test('a key that the keyring lost meanwhile is put back before it is used again', () => {
  const { encryptString } = open('Mine')
  const before = encryptString('before')
  openEntry('Mine').deletePassword()
  const after = encryptString('after')
  expect([before, after].map(open('Mine').decryptString)).toEqual(['before', 'after'])
})

test('a closed KWallet is not asked for the key, since it would count that as an attack', async () => {
  await desktop.keyring.end()
  const path = '/org/freedesktop/secrets'
  const { tell, addMethod } = await startBusService(desktop, 'org.freedesktop.secrets', path)
  const service = 'org.freedesktop.Secret.Service'
  const session = `ret = (dbus.ByteArray(bytes([5] * 128), variant_level=1), dbus.ObjectPath('/'))`
  await addMethod(service, 'OpenSession', 'sv', 'vo', session)
  await addMethod(service, 'SearchItems', 'a{ss}', 'aoao', `ret = ([], ['${path}'])`)
  const secret = `ret = ('/', b'', b'', 'text/plain')`
  await addMethod('org.freedesktop.Secret.Item', 'GetSecret', 'o', '(oayays)', secret)

  const { isLocked, decryptString } = open('Mine', 500)
  expect(isLocked?.()).toBe(true)
  expect(() => decryptString(Buffer.alloc(40))).toThrow(REFUSAL)
  const asked = await tell('org.freedesktop.DBus.Mock.GetMethodCalls', 'string:GetSecret')
  expect(asked).toMatch(/array \[\s*\]$/)
})
