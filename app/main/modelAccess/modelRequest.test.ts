import { setTimeout as sleep } from 'node:timers/promises'
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { afterAll, expect, test, vi } from 'vitest'
import type { ModelAnswer } from '../../testing/modelService/modelService'
import { startScriptedModel } from '../../testing/modelService/startScriptedModel'
import { serve } from '../../testing/servers/serve'
import { waitUntil } from '../../testing/waitUntil'
import { createModelRequest, type ModelPost, waitOrAbort } from './modelRequest'

const never = new Promise<ModelAnswer>(() => {})
const unavailable = { status: 503, error: 'busy' }
const NO_CREDIT = { status: 429, error: 'Pay first', code: 'insufficient_quota' }

setFlagsFromString('--expose-gc')
const collectGarbage: () => void = runInNewContext('gc')
/** A time-out that nothing holds on to would never fire. */
const keepCollecting = () => {
  collectGarbage()
  collecting = setTimeout(keepCollecting, 50)
}
let collecting = setTimeout(keepCollecting)
afterAll(() => clearTimeout(collecting))

/** A run that has begun, and a service that gives these answers, the last one again and again. */
const start = async (answers: (ModelAnswer | Promise<ModelAnswer>)[]) => {
  const service = await startScriptedModel(
    () => answers[service.requests.length - 1] ?? answers.at(-1) ?? never,
  )
  const debug = vi.fn()
  const post: ModelPost = {
    url: `${service.addresses.openaiBaseUrl}/chat/completions`,
    headers: { 'content-type': 'application/json' },
    body: { model: 'any' },
    providerLabel: 'Anthropic',
    debug,
  }
  return { service, runStop: service.runStop, debug, post }
}

const unreachable =
  "Couldn't reach the Anthropic server. Check your internet connection and try again."

test.each([
  { why: 'a busy service is asked again', answers: [unavailable, 'Hello'], waits: [400] },
  {
    why: 'other passing refusals too',
    answers: [{ status: 408, error: 'slow' }, { status: 409, error: 'conflict' }, 'Hello'],
    waits: [400, 800],
  },
  {
    why: 'an answer that was cut off is asked for again',
    answers: [{ text: 'Hello', afterHalf: 'break' as const }, 'Hello'],
    waits: [400],
  },
  {
    why: 'each attempt has its own time',
    answers: [never, { text: 'Hello', afterHalf: 'hang' as const }, 'Hello'],
    timeoutMs: 3000,
    waits: [400, 800],
  },
  {
    why: 'a service that never answers is unreachable',
    answers: [never],
    timeoutMs: 300,
    waits: [400, 800],
    error: { kind: 'transport', message: unreachable, isTimedOut: true },
  },
  {
    why: 'a service that stays busy is told as such',
    answers: [{ status: 429, error: 'rate limit', code: 'rate_limited' }],
    waits: [400, 800],
    error: {
      kind: 'api',
      status: 429,
      code: 'rate_limited',
      message: 'Anthropic error (429): rate limit',
    },
  },
  {
    why: 'a wrong key is not tried again',
    answers: [{ status: 401, body: { error: { message: 'no such key', type: 'x'.repeat(99) } } }],
    waits: [],
    error: {
      kind: 'api',
      status: 401,
      code: 'x'.repeat(80),
      message: 'Anthropic error (401): no such key',
    },
  },
  {
    why: 'a refusal in a list is read as any other',
    answers: [{ status: 400, body: [{ error: { code: 400, message: 'no such key' } }] }],
    waits: [],
    error: { kind: 'api', status: 400, code: '400', message: 'Anthropic error (400): no such key' },
  },
  {
    why: 'a refusal can have its reason as a detail',
    answers: [{ status: 400, body: { title: 'Bad Request', detail: 'no such model' } }],
    waits: [],
    error: {
      kind: 'api',
      status: 400,
      code: null,
      message: 'Anthropic error (400): no such model',
    },
  },
  {
    why: 'a refusal without a sentence is told by its status',
    answers: [{ status: 402, body: { error: 'empty_balance' } }],
    waits: [],
    error: {
      kind: 'api',
      status: 402,
      code: null,
      message: 'Anthropic error (402): Payment Required',
    },
  },
])('$why', async ({ answers, timeoutMs, waits, error }) => {
  const { service, runStop, post, debug } = await start(answers)
  const waited: number[] = []
  const wait = async (ms: number) => void waited.push(ms)
  const onOutage = vi.fn()
  const { postModelRequest } = createModelRequest({ runStop, wait, onOutage })

  const reply = postModelRequest({ ...post, timeoutMs })
  if (error) {
    const failure = await reply.catch((thrown) => ({ message: thrown.message, ...thrown }))
    expect(failure).toEqual(error)
  } else {
    expect((await reply).json).toMatchObject({ choices: [{ message: { content: 'Hello' } }] })
  }
  expect(waited).toEqual(waits)
  // Whoever has waited that long wants to know why.
  expect(onOutage).toHaveBeenCalledTimes(timeoutMs ? waits.length : 0)
  expect(service.requests).toHaveLength(waits.length + 1)
  expect(debug).toHaveBeenCalledTimes(waits.length + (error ? 1 : 0))
})

test.each([
  { why: 'the answer', answer: never, lines: [] },
  {
    why: 'the rest of the answer',
    answer: { text: 'Hello', afterHalf: 'hang' as const },
    lines: [],
  },
  { why: 'the next attempt', answer: unavailable, lines: ['model.responseError'] },
])('a Stop ends a request that waits for $why', async ({ answer, lines }) => {
  const { service, runStop, post, debug } = await start([answer])
  // However busy the machine is, the Stop comes before the next attempt.
  const wait = (_: number, signal?: AbortSignal) => waitOrAbort(60_000, signal)
  const { postModelRequest } = createModelRequest({ runStop, wait })
  const reply = postModelRequest(post).catch((error) => error.kind)
  await waitUntil('the request has come as far as it will', () => {
    const isLogged = debug.mock.calls.length === lines.length
    return service.requests.length === 1 && isLogged
  })
  runStop.stopRun()
  expect(await reply).toBe('stopped')
  await expect(postModelRequest(post)).rejects.toMatchObject({ kind: 'stopped' })
  expect(service.requests).toHaveLength(1)
  expect(debug.mock.calls.map(([tag]) => tag)).toEqual(lines)
})

test('requests that an addition cancelled are not sent again while the run goes on', async () => {
  const { service, runStop, post, debug } = await start([never, never, 'Hello'])
  const { postModelRequest } = createModelRequest({ runStop, wait: async () => {} })
  const cancelled = [post, post].map((each) => postModelRequest(each).catch(({ kind }) => kind))
  await waitUntil('both requests', () => service.requests.length === 2)

  runStop.cancelRequests()
  runStop.renewSignal()
  expect(await Promise.all(cancelled)).toEqual(['stopped', 'stopped'])
  expect(debug).not.toHaveBeenCalled()
  await postModelRequest(post)
  expect(service.requests).toHaveLength(3)
})

test('an answer stays in memory only as long as it is used', async () => {
  const { service, post } = await start([{ body: ['x'.repeat(1_000_000)] }])
  const megabytesInUse = async () => {
    // What was just freed can free more.
    await sleep(200)
    return process.memoryUsage().heapUsed / 1_000_000
  }
  await service.postModelRequest(post)
  const before = await megabytesInUse()
  for (let count = 0; count < 20; count++) await service.postModelRequest(post)
  expect((await megabytesInUse()) - before).toBeLessThan(10)
})

test.each([
  { status: 502, message: 'Anthropic error (502): Bad Gateway' },
  { status: 520, message: 'Anthropic error (520): it gave no reason' },
])('a refusal without a word ($status) is told in words', async ({ status, message }) => {
  const { service, post } = await start([])
  const url = await serve((_, response) => response.writeHead(status, '').end())
  await expect(service.postModelRequest({ ...post, url })).rejects.toMatchObject({ message })
})

test('a key with a line break reaches neither the service nor the log', async () => {
  const { service, runStop, post, debug } = await start(['Hello'])
  const { postModelRequest } = createModelRequest({ runStop })
  const reply = postModelRequest({ ...post, headers: { authorization: 'Bearer se\ncret' } })
  await expect(reply).rejects.toMatchObject({
    kind: 'config',
    message: 'The Anthropic address or key is not valid. Open Settings.',
  })
  expect([service.requests, debug.mock.calls]).toEqual([[], []])
})

const key = 'sk-Ab3dEf6hIj9lMn2pQr5tUv8x'
const letter = 'Dear Bob,\nmy "rash" is back.\nAnn'
test.each([
  { what: 'a key', refusal: `Wrong key: ${key}`, shown: 'Wrong key: [key]' },
  { what: 'a letter', refusal: `Too long: ${letter}`, shown: 'Too long: …' },
  {
    what: 'a letter, as Python writes it,',
    refusal: `Field required: {'model': 'gpt-5.4', 'content': '${letter.replaceAll('\n', '\\n')}'}`,
    shown: "Field required: {'model': 'gpt-5.4', 'content': '…'}",
  },
])('$what that the service quotes reaches neither the chat nor the log', async (row) => {
  const { service, post, debug } = await start([{ status: 401, error: row.refusal }])
  const request = { headers: { 'x-api-key': key }, body: { model: 'gpt-5.4', content: letter } }
  const reply = service.postModelRequest({ ...post, ...request })
  await expect(reply).rejects.toThrow(`Anthropic error (401): ${row.shown}`)
  expect(debug.mock.lastCall?.[1]).toMatchObject({ error: row.shown })
})

test('a refusal of which the chat already tells is told again', async () => {
  const refusal = (minutes: number) => `No requests left today. Try again in ${minutes} minutes.`
  const { service, post } = await start([{ status: 400, error: refusal(7) }])
  const body = { content: `Assistant: I have paused.\n\nAnthropic error (400): ${refusal(12)}` }
  await expect(service.postModelRequest({ ...post, body })).rejects.toThrow(refusal(7))
})

test.each([
  { why: 'is back after half a minute', answers: [...Array(12).fill(unavailable), 'Hello'] },
  { why: 'stays away for a minute', answers: [unavailable], error: 'busy' },
  { why: 'has no credit left', answers: [NO_CREDIT], error: 'Pay first', requests: 1 },
])(
  'while a run drives, a service that $why is waited for',
  async ({ answers, error, requests }) => {
    const { service, runStop, post } = await start(answers)
    let clock = 0
    const onOutage = vi.fn()
    const { postModelRequest } = createModelRequest({
      runStop,
      isPatient: () => true,
      onOutage,
      now: () => clock,
      wait: async (ms) => {
        clock += ms
      },
    })
    const answer = await postModelRequest(post).then(
      ({ res }) => res.status,
      (thrown) => String(thrown),
    )
    expect(answer).toEqual(error ? expect.stringContaining(error) : 200)
    expect(clock).toBeLessThan(66_000)
    expect(service.requests.length).toBe(requests ?? (error ? 19 : 13))
    // The first attempts are nobody's concern.
    expect(onOutage).toHaveBeenCalledTimes(Math.max(0, service.requests.length - 3))
  },
)

test.each([
  { who: 'a run whose user may be away', isAlone: true, minutes: 15 },
  { who: 'any other run', isAlone: false, minutes: 1 },
])('$who waits for the network: $minutes min', async ({ isAlone, minutes }) => {
  const { service, runStop, post } = await start([])
  service.end()
  let clock = 0
  const { postModelRequest } = createModelRequest({
    runStop,
    isPatient: () => true,
    isAlone: () => isAlone,
    now: () => clock,
    wait: async (ms) => {
      clock += ms
    },
  })
  await expect(postModelRequest(post)).rejects.toMatchObject({ kind: 'transport' })
  expect(Math.floor(clock / 60_000)).toBe(minutes)
})
