import type { RequestListener } from 'node:http'
import { expect, test, vi } from 'vitest'
import { CHANGES, openConnectors, READS, todoDraft } from '../../../testing/openConnectors'
import { serve } from '../../../testing/servers/serve'
import { personalApi } from '../connection/connectionRecords'

const owner = 'ada@example.com'
const latitude = { name: 'latitude', in: 'query', required: true, schema: { type: 'number' } }
const forecast = {
  operationId: 'forecast',
  parameters: [
    { ...latitude, example: 52.52 },
    { name: 'days', in: 'query' },
  ],
  ...READS,
}
const drop = { operationId: 'drop', ...CHANGES }

const draftWith = (get: object, api_base_url = 'https://a.example') => ({
  ...todoDraft,
  api_name: 'Weather',
  api_base_url,
  api_spec: { paths: { '/forecast': { get } } },
})

test('a draft is tried with the typed key and the example of its definition', async () => {
  const { tryDraft, log } = await openConnectors()
  const asked = vi.fn<RequestListener>(({ url, headers }, response) => {
    response.end(`${url} ${headers.authorization}`)
  })
  const address = `${await serve(asked)}/bot1234:AAHdqTcvCH1vGWJxfSeofSAs0K5PALDsaw`
  const def = draftWith(forecast, address)
  expect(await tryDraft({ def, key: null })).toEqual({ ok: false, error: 'Add the key first.' })
  expect(asked).not.toHaveBeenCalled()
  expect(await tryDraft({ def, key: ' Bearer a key\n' })).toEqual({
    ok: true,
    operation: 'forecast',
    inputs: { latitude: 52.52 },
    status: 200,
    output: expect.stringMatching(
      /^Weather\.forecast answered HTTP 200\..*\n<answer>\n\/••••\/forecast\?latitude=52\.52 Bearer ••••\n/,
    ),
  })
  expect(log).toEqual([['connectors.tryDraft', { ok: true, status: 200, inputs: 1 }]])
})

test('a saved connection is tried with its saved key', async () => {
  const { tryConnection, tryDraft, saveKey } = await openConnectors()
  const base_url = await serve(({ headers }, response) => {
    response.writeHead(headers.authorization === 'Bearer a key' ? 200 : 401).end()
  })
  const { api_spec: spec } = draftWith(forecast)
  const conn = personalApi({ id: 'papi_1', name: 'Weather', base_url, auth: 'bearer', spec })
  const attempt = { operation: 'forecast', inputs: { latitude: 52.52 } }
  expect(await tryConnection({ owner, conn })).toEqual({
    ok: false,
    needsKey: true,
    ...attempt,
    status: null,
    output: 'Error: there is no key saved for Weather.',
  })
  await saveKey(owner, conn, 'a key')
  expect(await tryConnection({ owner, conn })).toMatchObject({
    ok: true,
    needsKey: false,
    ...attempt,
    status: 200,
  })
  // A change of the definition is tried with the saved key, but not at another address.
  const saved = { owner, ref: 'papi_1' }
  const tryChange = (address: string) =>
    tryDraft({ def: draftWith(forecast, address), key: null, saved })
  expect(await tryChange(base_url)).toMatchObject({ ok: true, status: 200 })
  expect(await tryChange('http://127.0.0.1:9')).toMatchObject({ error: 'Add the key first.' })
})

/** Tries an API that answers like this, before it is saved and afterwards. */
const tryBoth = async (answer: RequestListener) => {
  const { tryDraft, tryConnection } = await openConnectors()
  const base_url = await serve(answer)
  const def = { ...draftWith(forecast, base_url), api_auth: 'none' }
  const entry = { id: 'papi_1', name: 'Weather', base_url, spec: def.api_spec }
  return [
    await tryDraft({ def, key: null }),
    await tryConnection({ owner, conn: personalApi(entry) }),
  ]
}

test.each([
  ['{"items":[],"error":null,"errors":[]}', { ok: true }],
  ['{"errors":[{"title":"Out of paper"}]}', { ok: true }],
  ['\n<!DOCTYPE html><title>Sign in</title>', { ok: false, instead: 'a web page' }],
  ['{"ok":false,"error":"invalid_auth"}', { ok: false, instead: 'an error' }],
  ['{"success":false}', { ok: false, instead: 'an error' }],
  ['{"error":{"code":101}}', { ok: false, instead: 'an error' }],
  ['{"errors":{"token":"missing"},"response":[]}', { ok: false, instead: 'an error' }],
  ['{"results":[],"error_message":"The key is invalid."}', { ok: false, instead: 'an error' }],
])('%s is not taken for another answer', async (text, expected) => {
  const trial = { ...expected, status: 200 }
  expect(await tryBoth((_, response) => response.end(text))).toMatchObject([trial, trial])
})

test.each<{ why: string; answer: RequestListener }>([
  { why: 'could not reach 127.0.0.1:', answer: ({ socket }) => socket.destroy() },
  {
    why: 'the service redirected to another host (www.a.example)',
    answer: (_, response) => response.writeHead(301, { location: 'https://www.a.example' }).end(),
  },
])('a trial without an answer says why: $why', async ({ why, answer }) => {
  const error = expect.stringContaining(`It didn't work: ${why}`)
  const trial = { ok: false, status: null, error }
  expect(await tryBoth(answer)).toMatchObject([trial, trial])
})

test('what another account calls a look is not tried, and needs no details for that', async () => {
  const { tryConnection } = await openConnectors()
  const spec = { paths: { '/forecast': { post: forecast } } }
  const entry = { id: 'papi_1', name: 'Weather', base_url: 'https://a.example', spec }
  const conn = { ...personalApi(entry), access: 'shared' }
  expect(await tryConnection({ owner, conn })).toEqual({
    ok: false,
    error: expect.stringContaining('might also change'),
  })
})

test.each([
  [{ ...forecast, parameters: [latitude] }, 'Nothing to try on its own: '],
  [drop, 'It can only change things, so there is nothing safe to try. '],
])('%j is not tried: %s', async (definition, error) => {
  const { tryDraft } = await openConnectors()
  expect(await tryDraft({ def: draftWith(definition), key: 'a key' })).toEqual({
    ok: false,
    untried: true,
    error: expect.stringContaining(error),
  })
})
