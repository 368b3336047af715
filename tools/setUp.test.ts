import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { cp, readFile, rm, symlink, writeFile } from 'node:fs/promises'
import { delimiter, join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { temporaryFolder } from '../app/testing/temporaryFolder'
import { waitUntil } from '../app/testing/waitUntil'

const copyCheckout = async () => {
  const root = await temporaryFolder()
  for (const name of ['app', 'tools', 'package.json', 'package-lock.json']) {
    await cp(name, join(root, name), { recursive: true })
  }
  await symlink(join(process.cwd(), 'node_modules'), join(root, 'node_modules'))
  return root
}

test.each([
  { why: 'what npm has installed is left as it is', change: {}, status: 0, stdout: '' },
  {
    why: 'when a package has another version, npm is asked',
    change: { version: '0.1.0' },
    status: 1,
    stdout: 'Installing npm packages, of about 200 MB ...\nnpm ci\n',
  },
])('$why', async ({ change, status, stdout }) => {
  const root = await copyCheckout()
  const list = join(root, 'package-lock.json')
  const content = JSON.parse(await readFile(list, 'utf8'))
  Object.assign(content.packages['node_modules/esbuild'], change)
  await writeFile(list, JSON.stringify(content))
  // Some editors leave such a link beside a file that is being changed.
  await symlink('nowhere', join(root, 'app', '.#index.ts'))

  const programs = await temporaryFolder()
  await writeFile(join(programs, 'npm'), '#!/bin/sh\necho npm "$@"\nexit 1', { mode: 0o755 })
  const env = { ...process.env, PATH: programs + delimiter + process.env.PATH }
  const setUp = spawnSync(process.execPath, [join(root, 'tools/setUp.mjs')], {
    env,
    encoding: 'utf8',
  })
  expect(setUp).toMatchObject({ status, stdout })
})

test('commands that are begun together in a fresh clone do not install at the same time', async () => {
  const root = await copyCheckout()
  await rm(join(root, 'node_modules'))
  const log = join(root, 'log')
  const npm = `#!/bin/sh\necho begins >> ${log}\nsleep 0.3\necho ends >> ${log}\nexit 1`
  await writeFile(join(root, 'npm'), npm, { mode: 0o755 })
  const env = { ...process.env, PATH: root + delimiter + process.env.PATH }
  const setUp = () =>
    once(spawn(process.execPath, [join(root, 'tools/setUp.mjs')], { env }), 'exit')
  await Promise.all([setUp(), setUp()])
  expect(await readFile(log, 'utf8')).toBe('begins\nends\n'.repeat(2))
})

test('a build leaves no process behind', async () => {
  const script = `
    import { buildProgram } from './tools/build.mjs'
    await buildProgram()
    console.log('built')
    setInterval(() => {}, 1000)
  `
  const builder = spawn(process.execPath, ['--input-type=module', '--eval', script], {
    cwd: await copyCheckout(),
  })
  onTestFinished(() => void builder.kill())
  await once(builder.stdout, 'data')
  const countChildren = () => spawnSync('pgrep', ['--count', '--parent', `${builder.pid}`])
  await waitUntil('it is alone', () => String(countChildren().stdout).trim() === '0')
})
