import { PassThrough } from 'node:stream'
import { expect, onTestFinished, test } from 'vitest'
import { waitUntil } from '../../../../testing/waitUntil'
import { createDevTools } from './devTools'

test('an error in the handling of one message is not hidden, and costs no other message', async () => {
  const errors: string[] = []
  const ofVitest = process.listeners('uncaughtException')
  process.removeAllListeners('uncaughtException')
  process.on('uncaughtException', ({ message }) => errors.push(message))
  onTestFinished(() => {
    process.removeAllListeners('uncaughtException')
    for (const listener of ofVitest) process.on('uncaughtException', listener)
  })

  const fromBrowser = new PassThrough()
  const { browser } = createDevTools({ toBrowser: new PassThrough(), fromBrowser })
  const heard: string[] = []
  browser.on('Target.targetDestroyed', ({ targetId }) => {
    heard.push(targetId)
    if (targetId === 'wrong') throw new Error('wrong page')
  })
  const tell = (targetId: string) =>
    `${JSON.stringify({ method: 'Target.targetDestroyed', params: { targetId } })}\0`
  const [beginning, end] = [tell('third').slice(0, 20), tell('third').slice(20)]
  fromBrowser.write(tell('wrong') + tell('second') + beginning)
  fromBrowser.write(end)

  await waitUntil('all are heard', () => heard.length === 3)
  expect({ heard, errors }).toEqual({ heard: ['wrong', 'second', 'third'], errors: ['wrong page'] })
})
