import type { RequestListener } from 'node:http'
import { expect, test, vi } from 'vitest'
import { agreeAs, startOpenServer } from '../../../../testing/mcp/startOpenServer'
import { openConnectors } from '../../../../testing/openConnectors'
import { waitUntil } from '../../../../testing/waitUntil'
import { withResolvers } from '../../../../testing/withResolvers'

const fail: RequestListener = (_, response) => response.writeHead(500).end('{}')
const DISTURBANCES: RequestListener[] = [
  fail,
  (_, response) => response.destroy(),
  (_, response) => response.writeHead(307, { location: 'http://127.0.0.1:9/' }).end(),
  (_, response) => response.end('<html>'),
  (_, response) => response.end('[null]'),
]
const openExternal = agreeAs('ada')

test('the program is registered once, and again after a sign-in that failed', async () => {
  const { url, instead, asked } = await startOpenServer()
  const { signIn } = await openConnectors({ openExternal })
  const wanted = { url, name: '' }
  await signIn(wanted)
  expect(await signIn(wanted)).toMatchObject({ accessToken: 'new-ada', clientId: 'velmolink' })
  expect(asked('/register')).toHaveLength(1)
  instead.set('/token', fail)
  await expect(signIn(wanted)).rejects.toThrow("the server's sign-in refused (HTTP 500)")
  instead.clear()
  await signIn(wanted)
  expect(asked('/register')).toHaveLength(2)
})

test.each([
  ['/mcp', /^could not reach the server \(.+\)$|^this server does not ask for a sign-in/],
  ['/.well-known/oauth-authorization-server', /^this server does not ask for a sign-in/],
  ['/register', /^could not register with|^the server's sign-in refused to register/],
  ['/token', /^could not reach the server's sign-in \(.+\)$|^the server's sign-in refused/],
])('whatever a server answers at %s, there is a phrase for it', async (path, phrase) => {
  const { url, instead } = await startOpenServer()
  const { signIn, log } = await openConnectors({ openExternal })
  for (const disturb of DISTURBANCES) {
    instead.set(path, disturb)
    await expect(signIn({ url, name: '' })).rejects.toThrow(phrase)
    const details = { host: new URL(url).host, cancelled: false }
    expect(log.at(-1)).toEqual(['connectors.signInFailed', details])
  }
})

test('a cancelled sign-in ends at once, and the program stays registered', async () => {
  const { url, instead, asked } = await startOpenServer()
  const wait = vi.fn(() => new Promise<never>(() => {}))
  const { signIn } = await openConnectors({ openExternal: wait })
  const cancelSoon = () => signIn({ url, name: '', signal: AbortSignal.timeout(300) })
  await expect(cancelSoon()).rejects.toMatchObject({ cancelled: true })
  instead.set('/mcp', wait)
  await expect(cancelSoon()).rejects.toMatchObject({ cancelled: true })
  instead.clear()
  await expect(cancelSoon()).rejects.toMatchObject({ cancelled: true })
  expect(asked('/register')).toHaveLength(1)
})

test('what a cancelled sign-in still brings is withdrawn', async () => {
  const { url, waits, asked } = await startOpenServer()
  const { signIn } = await openConnectors({ openExternal })
  const cancel = new AbortController()
  const { promise: given, resolve: giveToken } = withResolvers()
  waits.set('/token', given)
  const cancelled = signIn({ url, name: '', signal: cancel.signal })
  await waitUntil('the token is asked for', () => asked('/token').length > 0)
  cancel.abort()
  await expect(cancelled).rejects.toMatchObject({ cancelled: true })
  giveToken()
  await waitUntil('it is withdrawn', () => asked('/revoke').includes('ada+'))
})
