import { execFile, spawn } from 'node:child_process'
import { once } from 'node:events'
import { setTimeout as sleep } from 'node:timers/promises'
import { promisify } from 'node:util'
import { afterAll, expect, onTestFinished, test, vi } from 'vitest'
import { buildTestProgram } from '../../../../testing/buildTestProgram'
import { startPlatform } from '../../../../testing/desktop/startPlatform'
import { waitUntil } from '../../../../testing/waitUntil'
import { ask, askAtoms, connect } from '../x11/xServer'
import { loadSyntheticInput } from '../xlib/syntheticInput'
import { clipboard } from './clipboard'
import { changeOwner } from './selectionOwner'

const { desktop, openWindow, end } = await startPlatform()
afterAll(end)

const LONG_TEXT = 'Grüße € 漢字 🎉\n'.repeat(200_000)

/** What other programs are given, to the last blank. */
const readAs = async (kind: string) => {
  const args = ['-selection', 'clipboard', '-out', '-target', kind]
  const { stdout } = await promisify(execFile)('xclip', args, { maxBuffer: 1e8 })
  return stdout
}

test.each([
  { write: clipboard.writeText, how: 'openly' },
  { write: clipboard.writeConcealedText, how: 'concealed' },
])('each text put there $how comes back as it is', async ({ write }) => {
  for (const text of ['  lead\ttab\r\n\n', '', LONG_TEXT, 'last']) {
    await write(text)
    expect((await clipboard.readText()) === text).toBe(true)
    expect((await readAs('UTF8_STRING')) === text).toBe(true)
  }
})

test('a text is there as soon as it has been put there, so that what is copied next replaces it', async () => {
  const { X } = await connect()
  const { CLIPBOARD } = await askAtoms(X, ['CLIPBOARD'])
  const findOwner = () => ask<number>((answered) => X.GetSelectionOwner(CLIPBOARD, answered))
  for (let round = 0; round < 10; round++) {
    const before = await findOwner()
    await clipboard.writeText(`text ${round}`)
    expect(await findOwner()).not.toBe(before)
  }
  X.terminate()
})

test('a page gets a concealed text that is pasted, and histories are told to leave it out', async () => {
  const { page } = await openWindow('pastes', '<textarea autofocus></textarea>')
  const text = LONG_TEXT.slice(0, 200_000)
  await clipboard.writeConcealedText(text)
  let isRead = false
  const read = clipboard.nextRead?.().then(() => {
    isRead = true
  })
  expect(await readAs('x-kde-passwordManagerHint')).toBe('secret')
  expect(isRead).toBe(false)
  loadSyntheticInput().keyTap('v', ['control'])
  await read
  await waitUntil('it is pasted', async () => (await page.inputValue('textarea')) === text)
})

test.each([
  { write: 'writeText', left: 'from a killed program' },
  { write: 'writeConcealedText', left: '' },
])('when the program is killed, $write has left "$left"', async ({ write, left }) => {
  const program = await buildTestProgram('killed/copyUntilKilled')
  const writer = spawn(process.execPath, [program, write])
  await once(writer.stdout, 'data')
  expect(await clipboard.readText()).toBe('from a killed program')
  writer.kill('SIGKILL')
  await once(writer, 'exit')
  expect(await clipboard.readText()).toBe(left)
})

test('an image reads as no text, and a clipboard that cannot be read as a failure', async () => {
  const image = ['-selection', 'clipboard', '-target', 'image/png']
  const owner = spawn('xclip', ['-quiet', ...image, '-in'])
  owner.stdin.end('an image')
  await waitUntil('it is there', async () => (await desktop.ask('xclip', ...image, '-out')) !== '')
  expect(await clipboard.readText()).toBe('')
  owner.kill('SIGSTOP')
  await expect(clipboard.readText()).rejects.toThrow('cannot be read')
  owner.kill('SIGKILL')
})

test('without its program the clipboard fails in both ways', async () => {
  vi.stubEnv('PATH', '')
  onTestFinished(() => void vi.unstubAllEnvs())
  await expect(clipboard.readText()).rejects.toThrow('cannot be read')
  await expect(clipboard.writeText('text')).rejects.toThrow('Nothing can be put')
})

test('a display that ends before it has read what it is asked fails the copy, and nothing else', async () => {
  let ended: Promise<void> | undefined
  const stopDisplay = async () => {
    await desktop.ask('pkill', '-STOP', '--parent', `${process.pid}`, 'Xvfb')
    ended = sleep(100).then(() => desktop.restartDisplay())
  }
  await expect(changeOwner('CLIPBOARD', stopDisplay)).rejects.toThrow('no display')
  await ended
})

test('what is concealed can be pasted on a display that has started anew, too', async () => {
  await clipboard.writeConcealedText('before')
  expect(await readAs('UTF8_STRING')).toBe('before')
  await desktop.restartDisplay()
  // Another program has come first, so that names have other numbers than before.
  await desktop.ask('xclip', '-selection', 'clipboard', '-out', '-target', 'image/png')
  await clipboard.writeConcealedText('after')
  expect(await readAs('UTF8_STRING')).toBe('after')
})
