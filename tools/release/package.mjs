/** Builds the program for those who install it. */
import '../setUp.mjs'
import { spawnSync } from 'node:child_process'
import { rmSync } from 'node:fs'
import { resolve } from 'node:path'

const { parseChannelFlag, RELEASE_CHANNELS } = await import('../../dist/releaseChannels.js')

const USAGE = `npm run package -- --prod|--dev [win|mac] [--dir|--publish]

  --prod     the build for customers, from the branch "prod" of origin
  --dev      the build for trying out, from this checkout as it is
  --dir      makes the folder with the program, and no installer
  --publish  uploads the installer to where the program looks for updates`
const SYSTEMS = { win: 'win32', mac: 'darwin' }
const ENDS = ['--dir', '--publish']
const STORAGE = [
  'VL_STORAGE_ENDPOINT',
  'VL_STORAGE_BUCKET',
  'AWS_ACCESS_KEY_ID',
  'AWS_SECRET_ACCESS_KEY',
]
/** Where a fetched branch lies while it is packed. */
const SOURCE = resolve('release/source')

const makeRelease = () => {
  const { channel, rest = [] } = parseChannelFlag(process.argv.slice(2)) ?? {}
  const [name = process.platform === 'darwin' ? 'mac' : 'win', another] = rest.filter((arg) =>
    Object.hasOwn(SYSTEMS, arg),
  )
  const [end, otherEnd] = rest.filter((arg) => ENDS.includes(arg))
  const isKnown = rest.every((arg) => [name, end].includes(arg))
  if (!channel || another || otherEnd || !isKnown) stop(USAGE)

  const missing = STORAGE.filter((variable) => !process.env[variable])
  if (end === '--publish' && missing.length > 0) stop(`To publish, set ${missing.join(', ')}.`)

  const { branch } = RELEASE_CHANNELS[channel]
  const folder = resolve('release', channel)
  const order = JSON.stringify({ channel, system: SYSTEMS[name], end, folder })
  const { status } = spawnSync(process.execPath, ['tools/release/packHere.mjs', order], {
    cwd: branch ? fetchBranch(branch) : '.',
    stdio: 'inherit',
  })
  rmSync(SOURCE, { recursive: true, force: true })
  process.exitCode = status ?? 1
}

/** What customers get was reviewed and pushed, whatever lies in this checkout. */
const fetchBranch = (branch) => {
  rmSync(SOURCE, { recursive: true, force: true })
  const { stdout } = spawnSync('git', ['remote', 'get-url', 'origin'], { encoding: 'utf8' })
  const clone = ['clone', '--quiet', '--depth=1', `--branch=${branch}`, stdout.trim(), SOURCE]
  if (spawnSync('git', clone, { stdio: 'inherit' }).status !== 0) {
    stop(`The branch "${branch}" of origin could not be fetched.`)
  }
  return SOURCE
}

const stop = (reason) => {
  console.error(reason)
  process.exit(1)
}

makeRelease()
