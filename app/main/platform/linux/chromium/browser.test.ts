import { spawn, spawnSync } from 'node:child_process'
import { chmod, readdir } from 'node:fs/promises'
import { expect, onTestFinished, test, vi } from 'vitest'
import { buildTestProgram } from '../../../../testing/buildTestProgram'
import { temporaryFolder } from '../../../../testing/temporaryFolder'
import { waitUntil } from '../../../../testing/waitUntil'
import { startBrowser } from './browser'

test('what a browser has written goes with it', async () => {
  const folder = await temporaryFolder()
  // The browser has to write there, and is another user when root starts it.
  await chmod(folder, 0o777)
  onTestFinished(() => void vi.unstubAllEnvs())
  const variables = ['TMPDIR', 'XDG_RUNTIME_DIR', 'XDG_CONFIG_HOME', 'XDG_CACHE_HOME']
  for (const name of variables) vi.stubEnv(name, folder)
  const browser = startBrowser(['--ozone-platform=headless'])
  await browser.openWindow().page
  browser.end()
  await browser.ended
  const left = await readdir(folder)
  // What every program writes, about the desktop's settings and fonts.
  expect(left.filter((name) => !['dconf', 'fontconfig'].includes(name))).toEqual([])
})

test('a window that comes too late for its browser leaves no process behind', async () => {
  const program = await buildTestProgram('killed/openWindowTooLate')
  const main = spawn(process.execPath, [program], { stdio: 'ignore' })
  const late = await waitUntil('the process of the second window', () => {
    const search = ['--parent', `${main.pid}`, '--full', 'html,w2']
    return spawnSync('pgrep', search, { encoding: 'utf8' }).stdout.trim()
  })
  main.kill('SIGKILL')
  await waitUntil('it has ended too', () => spawnSync('ps', ['-p', late]).status !== 0, 30_000)
})
