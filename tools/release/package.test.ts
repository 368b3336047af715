import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { appendFile, cp, mkdir, readFile, rm, symlink, writeFile } from 'node:fs/promises'
import { delimiter, join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../app/testing/temporaryFolder'

/** Stands for the tool that packs, which tests do not fetch. It notes what it is told, and what it would pack. */
const PACKAGER = `
const { cpSync, readdirSync, writeFileSync } = require('node:fs')
const createTarget = (target, processor) => ({ target, processor })
exports.Platform = { WINDOWS: { createTarget }, MAC: { createTarget } }
exports.Arch = { x64: 'x64', universal: 'universal' }
exports.build = async (told) => {
  const { app, output } = told.config.directories
  writeFileSync(output + '/told.json', JSON.stringify(told))
  cpSync(app, output + '/packed', { recursive: true })
}`

/** A checkout in which "npm ci" links the packages of this one, and installs the stand-in for the packager. */
const copyCheckout = async () => {
  const folder = await temporaryFolder()
  const [root, bin] = [join(folder, 'checkout'), join(folder, 'bin')]
  for (const name of [
    'app',
    'tools',
    'package.json',
    'package-lock.json',
    '.npmrc',
    '.gitignore',
  ]) {
    await cp(name, join(root, name), { recursive: true })
  }
  await symlink(join(process.cwd(), 'node_modules'), join(root, 'node_modules'))
  await mkdir(bin)
  await writeFile(join(bin, 'packager.js'), PACKAGER)
  const npm = `#!/bin/sh
    case "$PWD" in
      */release/packager)
        mkdir -p node_modules/electron-builder
        cp '${bin}/packager.js' node_modules/electron-builder/index.js;;
      */work/program) ;;
      *) ln -s '${process.cwd()}/node_modules' node_modules;;
    esac`
  await writeFile(join(bin, 'npm'), npm, { mode: 0o755 })

  const run = (program: string, ...args: string[]) =>
    spawnSync(program, args, {
      cwd: root,
      encoding: 'utf8',
      env: { ...process.env, PATH: bin + delimiter + process.env.PATH },
    })
  const pack = (...args: string[]) => run(process.execPath, 'tools/release/package.mjs', ...args)
  const read = async (path: string) => readFile(join(root, 'release', path), 'utf8')
  return { root, run, pack, read }
}

test('a build for trying out holds what lies in the checkout, and is named by its channel', async () => {
  const { root, pack, read } = await copyCheckout()
  await appendFile(join(root, 'app/renderer/index.html'), '<!-- not committed -->')
  expect(pack('--dev', 'win')).toMatchObject({ status: 0 })
  expect(await read('dev/packed/dist/pages/renderer/index.html')).toContain('not committed')
  const manifest = JSON.parse(await read('dev/packed/package.json'))
  expect(manifest).toMatchObject({
    name: 'velmolink-dev',
    productName: 'VelmoLink Dev',
    main: 'dist/main.js',
    velmoChannel: 'dev',
  })
  expect(Object.keys(manifest.dependencies).sort()).toEqual([
    '@koromix/koffi-win32-x64',
    'electron-updater',
    'jsonc-parser',
    'koffi',
    'node-screenshots',
    'node-screenshots-win32-x64-msvc',
    'robotjs',
    'tldts',
    'uiohook-napi',
    'zod',
  ])
  expect(JSON.parse(await read('dev/told.json'))).toMatchObject({
    targets: { target: 'nsis', processor: 'x64' },
    publish: 'never',
    config: {
      appId: 'example.velmolink.dev',
      artifactName: `VelmoLink-Dev.\${ext}`,
      nsis: { installerLanguages: 'en_US' },
      publish: [{ provider: 'generic', url: 'https://files.velmolink.example/dev' }],
    },
  })
})

test('a build for customers is made from the branch as it was pushed', async () => {
  const { root, run, pack, read } = await copyCheckout()
  await rm(join(root, 'node_modules'))
  const git = (...args: string[]) =>
    run('git', '-c', 'user.name=A', '-c', 'user.email=a@b.test', ...args)
  git('init', '--initial-branch=prod')
  git('add', '.')
  git('commit', '--message=Release')
  git('clone', '--bare', '.', '../origin')
  git('remote', 'add', 'origin', `file://${root}/../origin`)
  await appendFile(join(root, 'app/renderer/index.html'), '<!-- not pushed -->')
  git('commit', '--all', '--message=Change')

  expect(pack('--prod', 'mac')).toMatchObject({ status: 0 })
  expect(await read('prod/packed/dist/pages/renderer/index.html')).not.toContain('not pushed')
  const { velmoChannel, dependencies } = JSON.parse(await read('prod/packed/package.json'))
  expect(velmoChannel).toBe('prod')
  expect(Object.keys(dependencies)).toEqual(
    expect.arrayContaining(['get-windows', '@mapbox/node-pre-gyp', 'node-screenshots-darwin-x64']),
  )
  expect(JSON.parse(await read('prod/told.json'))).toMatchObject({
    targets: { target: ['dmg', 'zip'], processor: 'universal' },
    config: { appId: 'example.velmolink' },
  })
})

test('what is not said plainly is not built', async () => {
  const { root, pack } = await copyCheckout()
  const refused = [
    '',
    'win',
    '--dev --prod',
    '--dev linux',
    '--dev win mac',
    '--dev --dir --publish',
  ]
  for (const args of refused) {
    const { status, stderr } = pack(...args.split(' ').filter(Boolean))
    expect([args, status, stderr]).toEqual([args, 1, expect.stringContaining('--prod|--dev')])
  }
  const { status, stderr } = pack('--dev', '--publish')
  expect([status, stderr]).toEqual([1, expect.stringContaining('VL_STORAGE_BUCKET')])
  expect(existsSync(join(root, 'release'))).toBe(false)
})
