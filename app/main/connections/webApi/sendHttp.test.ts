import type { RequestListener } from 'node:http'
import { Readable } from 'node:stream'
import { expect, test, vi } from 'vitest'
import { serve } from '../../../testing/servers/serve'
import { httpResultText } from './httpResultText'
import { sendHttp } from './sendHttp'

const headers = { authorization: 'Bearer a-key' }
const request = (url: string) => ({ url, method: 'POST', headers, body: 'Milk' })

/** Answers with all that has reached it. */
const echo: RequestListener = async (incoming, response) => {
  const body = await Readable.from(incoming).toArray()
  const { method, url, headers } = incoming
  response.end(`${method} ${url} ${headers.authorization} "${Buffer.concat(body)}"`)
}

test.each([
  [307, 'POST /c Bearer a-key "Milk"'],
  [301, 'POST /c Bearer a-key "Milk"'],
  [303, 'GET /c Bearer a-key ""'],
])('a redirect within the service is followed: %i', async (status, text) => {
  const url = await serve((incoming, response) => {
    const location = { '/a': 'b', '/b': '/c' }[incoming.url ?? '']
    if (!location) return echo(incoming, response)
    response.writeHead(status, { location }).end('Moved')
  })
  const outcome = await sendHttp(request(`${url}/a`))
  expect(outcome).toEqual({ ok: true, status: 200, text, bytes: text.length, ms: outcome.ms })
})

test.each([
  { why: 'a note is added once', from: 'POST /notes', to: 'GET /notes?added=1' },
  { why: 'one note is deleted, and not its list', from: 'DELETE /notes/1', to: 'GET /notes' },
  { why: 'a refusal after the redirect leaves it open', from: 'POST /notes', to: 'POST /notes/1' },
  { why: 'the start page is no list', from: 'POST /notes', to: 'POST /' },
  { why: 'a list has moved', from: 'POST /notes-v1', to: 'POST /notes' },
  { why: 'a list is there without the end slash', from: 'POST /notes/', to: 'POST /notes' },
])('where a service answers with a redirect, $why', async ({ from, to }) => {
  const received: string[] = []
  const [method = '', path = ''] = from.split(' ')
  const [next, location = ''] = to.split(' ')
  const url = await serve(({ method, url }, response) => {
    received.push(`${method} ${url}`)
    if (url === path && received.length === 1) response.writeHead(302, { location }).end()
    else response.writeHead(method === 'GET' ? 200 : 405).end()
  })
  expect(await sendHttp({ ...request(`${url}${path}`), method })).toMatchObject(
    next === 'GET' ? { status: 200 } : { status: 405, isInDoubt: true },
  )
  expect(received).toEqual([from, to])
})

test('a redirect to another host gets neither the key nor anything else', async () => {
  const elsewhere = vi.fn<RequestListener>((_, response) => response.end())
  const other = await serve(elsewhere)
  const url = await serve((_, response) => response.writeHead(307, { location: other }).end())
  const { host } = new URL(other)
  expect(await sendHttp(request(url))).toMatchObject({
    ok: false,
    status: 307,
    error: `the service redirected to another host (${host}), which is not followed`,
  })
  expect(elsewhere).not.toHaveBeenCalled()
})

test('a redirect to the same host with encryption is told as that', async () => {
  const url = await serve(({ headers }, response) =>
    response.writeHead(301, { location: `https://${headers.host}/` }).end(),
  )
  expect(await sendHttp(request(url))).toMatchObject({
    error: `the service redirected to another address (${url.replace('http', 'https')}), which is not followed`,
  })
})

test.each([
  ['/', 4, { error: 'too many redirects' }],
  ['http://', 1, { status: 302, error: 'the service redirected to no valid address' }],
])('of redirects to %s, %i are asked for', async (location, times, failure) => {
  const answer = vi.fn<RequestListener>((_, response) =>
    response.writeHead(302, { location }).end(),
  )
  expect(await sendHttp(request(await serve(answer)))).toMatchObject({ ok: false, ...failure })
  expect(answer).toHaveBeenCalledTimes(times)
})

test('an answer that breaks off or does not come is no error', async () => {
  const stop = new AbortController()
  const stalls = await serve((_, response) => response.write('Wait'))
  const stops = await serve((_, response) => response.write('Wait', () => stop.abort()))
  const breaksOff = await serve((_, response) => {
    response.writeHead(200, { 'content-length': 9 }).write('Wait', () => response.destroy())
  })
  expect(await sendHttp(request(stalls), { timeoutMs: 100 })).toMatchObject({
    ok: false,
    error: 'no answer within 0s',
  })
  expect(await sendHttp(request(stops), { signal: stop.signal })).toMatchObject({
    ok: false,
    stopped: true,
    error: 'stopped',
  })
  expect(await sendHttp(request(breaksOff))).toEqual({
    ok: false,
    ms: expect.any(Number),
    error: expect.stringMatching(/^could not reach 127\.0\.0\.1:\d+ \([A-Z_]+\)$/),
  })
  const proxy = await serve((_, response) => response.writeHead(407).end())
  expect(await sendHttp(request(proxy))).toMatchObject({
    ok: false,
    error: expect.stringMatching(/\(fetch failed\)$/),
  })
  const gone = 'http://127.0.0.1:2'
  expect(await sendHttp(request(gone))).toMatchObject({
    ok: false,
    error: 'could not reach 127.0.0.1:2 (ECONNREFUSED)',
  })
})

test('a model reads the start of an answer without end', async () => {
  const endless = function* () {
    for (;;) yield Buffer.alloc(60_000, 'x')
  }
  const url = await serve((_, response) => Readable.from(endless()).pipe(response))
  const outcome = await sendHttp(request(url))
  expect(Object(outcome).text.length).toBeLessThanOrEqual(1_000_000)
  expect(httpResultText('Notes.read', outcome)).toMatch(
    /^Notes.read answered HTTP 200\. The answer below is .*\n<answer>\nx{100000}\n…\(truncated, \d+\.\d KB in all\)\n<\/answer>$/,
  )
})

test.each([
  { charset: 'ISO-8859-1', bytes: Buffer.from('Müller', 'latin1') },
  { charset: '"utf-16le"', bytes: Buffer.from('Müller', 'utf16le') },
  { charset: 'ISO-8859-1', bytes: Buffer.from('Müller') },
  { charset: 'unheard-of', bytes: Buffer.from('Müller') },
])('names arrive whole that a service sends as $charset', async ({ charset, bytes }) => {
  const headers = { 'content-type': `text/csv; charset=${charset}` }
  const url = await serve((_, response) => response.writeHead(200, headers).end(bytes))
  expect(await sendHttp(request(url))).toMatchObject({ text: 'Müller' })
})

test.each([
  '<?xml version="1.0" encoding="ISO-8859-1"?><name>Müller</name>',
  '<html><meta charset=windows-1252><p>Müller',
])('names arrive whole from a document that tells its character set: %s', async (document) => {
  const headers = { 'content-type': 'text/xml' }
  const bytes = Buffer.from(document, 'latin1')
  const url = await serve((_, response) => response.writeHead(200, headers).end(bytes))
  expect(await sendHttp(request(url))).toMatchObject({ text: document })
})

test.each([
  { what: 'has a letter that was lost earlier', answer: Buffer.from('M\uFFFDller, Jürgen') },
  { what: 'is cut within a letter', answer: Buffer.from('Jürgen Ü').subarray(0, -1) },
])('an e-mail in an answer says nothing of its character set, also if that $what', async (row) => {
  const mail = Buffer.from('{"type":"text/plain; charset=iso-8859-1","text":"')
  const url = await serve((_, response) => response.end(Buffer.concat([mail, row.answer])))
  expect(await sendHttp(request(url))).toMatchObject({ text: expect.stringContaining('Jürgen') })
})

test('of a picture a model reads that it is one', async () => {
  const url = await serve((_, response) => {
    response.setHeader('content-type', 'image/png').end(Buffer.from([0x89, 0x50, 0x4e, 0x47, 0, 0]))
  })
  expect(await sendHttp(request(url))).toMatchObject({ ok: true, text: '[image/png]', bytes: 6 })
})

test.each([
  { headers: { location: '/jobs/7' }, answer: '', read: '[link /jobs/7]\n' },
  { headers: { location: '/jobs/7' }, answer: '{"id":7}', read: '{"id":7}' },
  {
    headers: { link: '</a?page=1>; rel="prev", </a?page=3>; rel="next"' },
    answer: '[1]',
    read: '[next page /a?page=3]\n[1]',
  },
  { headers: { link: '</a?page=1>; rel="prev"' }, answer: '[1]', read: '[1]' },
  { headers: { 'retry-after': '30' }, answer: 'Too many', read: '[Retry-After: 30]\nToo many' },
])('a model reads of $headers and $answer: $read', async ({ headers, answer, read }) => {
  const url = await serve((_, response) => response.writeHead(202, headers).end(answer))
  const outcome = await sendHttp(request(url))
  expect(outcome).toMatchObject({ ok: true, text: answer })
  expect(httpResultText('Notes.list', outcome)).toContain(`<answer>\n${read}\n</answer>`)
})
