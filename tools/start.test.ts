import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { appendFile, cp, mkdir, readFile, writeFile } from 'node:fs/promises'
import { delimiter, join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { temporaryFolder } from '../app/testing/temporaryFolder'
import { waitUntil } from '../app/testing/waitUntil'

type System = { platform: string; node?: string; programs?: Record<string, string> }

/** "npm start" as on another system, in a checkout that is built. The programs that it calls only note it. */
const start = async ({ platform, node = '22.12.0', programs = {} }: System) => {
  const root = await temporaryFolder()
  for (const name of ['tools', 'package.json', 'package-lock.json']) {
    await cp(name, join(root, name), { recursive: true })
  }
  for (const name of ['app', 'bin', 'dist']) await mkdir(join(root, name))
  await writeFile(join(root, 'dist/.built'), '')
  const calls = join(root, 'calls')
  await appendFile(calls, '')
  const all = { npm: '', npx: '', open: '', codesign: '', plutil: '', ...programs }
  for (const [name, then] of Object.entries(all)) {
    const script = `#!/bin/sh\necho ${name} "$@" >> '${calls}'\n${then}`
    await writeFile(join(root, 'bin', name), script, { mode: 0o755 })
  }
  const system = `Object.defineProperty(process, 'platform', { value: '${platform}' })
    Object.defineProperty(process.versions, 'node', { value: '${node}' })`
  const args = ['--import', `data:text/javascript,${encodeURIComponent(system)}`, 'tools/start.mjs']
  const run = () => {
    const child = spawn(process.execPath, args, {
      cwd: root,
      env: {
        ...process.env,
        PATH: join(root, 'bin') + delimiter + process.env.PATH,
        VL_DEVTOOLS: '1',
      },
    })
    onTestFinished(() => void child.kill('SIGKILL'))
    return child
  }
  const readCalls = async () => (await readFile(calls, 'utf8')).replaceAll(root, '.')
  return { run, readCalls }
}

const RUNTIME = 'node_modules/electron/dist/Electron.app'

test('macOS opens it as an application that may ask for permissions of its own', async () => {
  const download = `mkdir -p ${RUNTIME}/Contents && echo '<dict>' > ${RUNTIME}/Contents/Info.plist`
  const { run, readCalls } = await start({
    platform: 'darwin',
    programs: { npx: download, plutil: 'for file; do :; done\necho "$2" >> "$file"' },
  })
  await once(run(), 'exit')
  const opened = `open -n -W -a ./${RUNTIME} --env VL_DEVTOOLS=1 --args .\n`
  const first = await readCalls()
  expect(first).toMatch(/npx install-electron\nplutil -replace NSAppleEventsUsageDescription .*\n/)
  expect(first.endsWith(`codesign --force --sign - --deep ./${RUNTIME}\n${opened}`)).toBe(true)

  // Signed once more, it would lose its permissions.
  await once(run(), 'exit')
  expect((await readCalls()).slice(first.length)).toBe(`npm ci\n${opened}`)
})

test('on macOS Ctrl+C ends the program, which is no child of the terminal', async () => {
  const program = spawn('sleep', ['60'])
  onTestFinished(() => void program.kill())
  const list = `echo "${program.pid} $PWD/${RUNTIME}/Contents/MacOS/Electron $PWD"
    echo "${process.pid} $PWD/${RUNTIME}/Contents/MacOS/Electron /another"`
  const { run, readCalls } = await start({
    platform: 'darwin',
    programs: { open: 'exec sleep 60', ps: list },
  })
  const terminal = run()
  await waitUntil('it is open', async () => (await readCalls()).includes('open'))
  terminal.kill('SIGINT')
  const [, signal] = await once(program, 'exit')
  expect(signal).toBe('SIGTERM')
})

test.each([
  { platform: 'win32', node: '22.11.0' },
  { platform: 'darwin', node: '20.19.0' },
])('on $platform Node $node is refused, which cannot download Electron', async (system) => {
  const { run, readCalls } = await start(system)
  const [status] = await once(run(), 'exit')
  expect(status).toBe(1)
  expect(await readCalls()).toBe('')
})
