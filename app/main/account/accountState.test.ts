import { expect, test, vi } from 'vitest'
import { startAccount } from '../../testing/account/startAccount'

/** What the small files have held, one text after the other. Each could be what the next start of the program finds. */
const found: string[] = []
vi.mock(import('../state/files/jsonFiles'), async (load) => {
  const files = await load()
  return {
    ...files,
    writeTextAtomicSync: (path, text) => {
      files.writeTextAtomicSync(path, text)
      found.push(String(text))
    },
  }
})

test('whenever the program ends, an account is signed in whole or not at all', async () => {
  const { account, ann, settings, signIn } = await startAccount()
  found.length = 0
  await signIn()
  await settings.setAll({ autonomousMode: true })
  await account.signOut()

  const accounts = found.map((text) => {
    const { velmoApiKeyEncrypted: key, velmoAccountEmail: email, autonomousMode } = JSON.parse(text)
    return [Boolean(key), email, autonomousMode].join()
  })
  const [first, second] = [`true,${ann.email},false`, `true,${ann.email},true`]
  expect(new Set(accounts)).toEqual(new Set([first, second, 'false,,false']))
})
