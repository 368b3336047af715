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

/**
 * The program stands still until then, so this is begun before the question comes. A busy desktop misses a key
 * now and then, and so it is answered until it is gone.
 */
const answerQuestion = (text: string, key: string) =>
  desktop.ask(
    'sh',
    '-c',
    `find_question() { xdotool search --onlyvisible --class gcr-prompter; }
    until find_question; do sleep 0.1; done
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

test('a keyring that stays locked fails every call but costs nothing', async () => {
  const encrypted = open('Mine').encryptString(secret)
  await desktop.keyring.lock()
  const { isEncryptionAvailable, encryptString, decryptString } = open('Mine')
  expect(isEncryptionAvailable()).toBe(true)
  for (const call of [() => decryptString(encrypted), () => encryptString(secret)]) {
    const refused = refuse()
    expect(call).toThrow(REFUSAL)
    await refused
  }
  // The user was asked once, and is not asked again for each login of a list.
  expect(() => decryptString(encrypted)).toThrow(REFUSAL)
  expect(await desktop.ask('wmctrl', '-l')).toBe('')

  await desktop.keyring.restart()
  expect(decryptString(encrypted)).toBe(secret)
})

test('the user unlocks the keyring when asked, or later, and the key is still the same', async () => {
  const encrypted = open('Mine').encryptString(secret)
  await desktop.keyring.lock()
  const unlocked = unlock()
  const another = open('Mine').encryptString('another')
  await unlocked

  await desktop.keyring.lock()
  const { decryptString } = open('Mine', 2000)
  expect(() => decryptString(encrypted)).toThrow(REFUSAL)
  await unlock()
  await waitUntil('the question is gone', async () => !(await desktop.ask('wmctrl', '-l')))
  expect([encrypted, another].map(decryptString)).toEqual([secret, 'another'])
})

test('whoever lets the user unlock the keyring first waits for them alone', async () => {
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
})

test('a user without a keyring chooses a password for one, and it keeps the key', async () => {
  await desktop.keyring.remove()
  const { password } = desktop.keyring
  const chosen = answerQuestion(`${password}\t${password}`, 'Return')
  const encrypted = open('Mine').encryptString(secret)
  await chosen
  expect(open('Mine').decryptString(encrypted)).toBe(secret)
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
