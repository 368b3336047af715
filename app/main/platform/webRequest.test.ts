import type { RequestListener } from 'node:http'
import { getDefaultAutoSelectFamilyAttemptTimeout, type Socket } from 'node:net'
import { Readable } from 'node:stream'
import { expect, test, vi } from 'vitest'
import { serve } from '../../testing/servers/serve'
import { waitUntil } from '../../testing/waitUntil'
import { exchange, isSendable, jsonBody, loggedPage, send } from './webRequest'

const key = 'sk-proj-Ab3dEf6hIj9lMn2pQr5tUv8x'
const headers = { authorization: `Bearer ${key}`, 'content-type': 'application/json' }
const request = { method: 'POST', headers, body: 'A secret', timeoutMs: 30_000 }

test.each([302, 307])('a redirect gets nothing of the request: %i', async (status) => {
  const elsewhere = vi.fn<RequestListener>((_, response) => response.end('Thanks'))
  const location = await serve(elsewhere)
  const url = await serve((_, response) => response.writeHead(status, { location }).end('Moved'))

  const { res, text } = await exchange(url, request)
  expect([res.ok, res.status, text]).toEqual([false, status, 'Moved'])
  expect(elsewhere).not.toHaveBeenCalled()
})

test('of an endless answer only so much is read', async () => {
  const endless = function* () {
    for (;;) yield Buffer.alloc(1_000_000, 'x')
  }
  let connection: Socket | null = null
  const url = await serve((_, response) => {
    connection = response.socket
    Readable.from(endless()).pipe(response)
  })
  await expect(exchange(url, request)).rejects.toThrow('The answer is longer than')
  await waitUntil('the end of the connection', () => connection?.destroyed)
})

test('what nobody reads of an answer holds no connection', async () => {
  let connection: Socket | null = null
  const url = await serve((_, response) => {
    connection = response.socket
    response.write('More is to come')
  })
  expect(await send(url, request, ({ status }) => status)).toBe(200)
  await waitUntil('the end of the connection', () => connection?.destroyed)
})

test('a slow line has time to connect', () => {
  expect(getDefaultAutoSelectFamilyAttemptTimeout()).toBeGreaterThanOrEqual(1000)
})

test.each([
  { url: 'https://models.example/v1', sendable: true },
  { url: 'http://localhost:11434/v1', sendable: true },
  { url: 'localhost:11434/v1', sendable: false },
  { url: 'models.example/v1', sendable: false },
  { url: 'https:/models', sendable: false },
  { url: 'http://ada:secret@models.example/v1', sendable: false },
  { url: 'https://models.example/v1', authorization: 'Bearer se\ncret', sendable: false },
])('$url $authorization can be sent: $sendable', ({ url, sendable, ...others }) => {
  expect(isSendable(url, { ...headers, ...others })).toBe(sendable)
})

test.each([
  ['https://ann:pw@velmo.test/verify?token=abc#now', 'https://velmo.test/verify'],
  ['file:///opt/pages/index.html?theme=dark', 'file:///opt/pages/index.html'],
  ['data:text/html,https%3A%2F%2Fvelmo.test%2F%3Ftoken%3Dabc', 'data:'],
])('of the page %s the log has %s', (url, logged) => {
  expect(loggedPage(url)).toBe(logged)
})

test('half an emoji makes no request fail', () => {
  const cut = 'Done 👍'.slice(0, -1)
  expect(jsonBody({ messages: [cut] })).toBe('{"messages":["Done \ufffd"]}')
})

test.each([
  [200, `{"id":1234,"key":"${key}"}`],
  [401, '{"id":1234,"key":"[key]"}'],
])('with status %i an answer reads %s', async (status, shown) => {
  const url = await serve((_, response) =>
    response.writeHead(status).end(JSON.stringify({ id: 1234, key })),
  )
  expect((await exchange(url, request)).text).toBe(shown)
})
