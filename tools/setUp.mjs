/**
 * Prepares a fresh clone when it is run or imported: installs Debian packages and npm packages, and builds the program.
 * Every command of the project begins with it, so it skips what is there. It can rely on nothing but Node.
 */
import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import {
  closeSync,
  existsSync,
  openSync,
  readdirSync,
  readFileSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { fileURLToPath } from 'node:url'

/** Debian packages, each with a file that shows it is there. */
const FOR_THE_PROGRAM = {
  chromium: '/usr/lib/chromium/chromium',
  // Chromium starts with it also where users may make no namespaces, as in many containers.
  'chromium-sandbox': '/usr/lib/chromium/chrome-sandbox',
  'dbus-bin': '/usr/bin/dbus-send',
  'dbus-x11': '/usr/bin/dbus-launch',
  file: '/usr/bin/file',
  // It has the ticks, crosses and arrows of the pages, which other fonts lack.
  'fonts-dejavu-core': '/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf',
  // The session's bus starts it where no keyring runs yet: without one nobody could sign in or save a key.
  'gnome-keyring': '/usr/bin/gnome-keyring-daemon',
  'libgtk-3-bin': '/usr/bin/gtk-launch',
  'libsecret-tools': '/usr/bin/secret-tool',
  libxss1: '/usr/share/doc/libxss1/copyright',
  procps: '/usr/bin/ps',
  wmctrl: '/usr/bin/wmctrl',
  xclip: '/usr/bin/xclip',
  'xdg-utils': '/usr/bin/xdg-open',
  xdotool: '/usr/bin/xdotool',
}
/** A small text editor, in which the stand-in for the models has its notes written. */
const FOR_THE_SERVICE = { l3afpad: '/usr/bin/l3afpad' }
/** These make a desktop of its own, whose clock can be set. The last one has the test suite of JSON Schema. */
const FOR_DEMO_AND_TESTS = {
  xvfb: '/usr/bin/Xvfb',
  openbox: '/usr/bin/openbox',
  // Unlike Openbox, this window manager is a compositor as well.
  metacity: '/usr/bin/metacity',
  'x11-utils': '/usr/bin/xprop',
  'x11-xserver-utils': '/usr/bin/xrandr',
  scrot: '/usr/bin/scrot',
  trayer: '/usr/bin/trayer',
  // The first tells other programs what a window is made of. The second asks for a password.
  'at-spi2-core': '/usr/libexec/at-spi-bus-launcher',
  zenity: '/usr/bin/zenity',
  ...FOR_THE_SERVICE,
  'dbus-daemon': '/usr/bin/dbus-daemon',
  'python3-dbusmock': '/usr/lib/python3/dist-packages/dbusmock',
  libfaketime: '/usr/share/doc/libfaketime',
  'json-schema-test-suite': '/usr/share/json-schema-test-suite/tests/draft7',
}
/** An older one cannot download Electron, which every system but Linux needs. */
const OLDEST_NODE = process.platform === 'linux' ? [20, 15] : [22, 12]

const setUp = async () => {
  const [major, minor] = process.versions.node.split('.').map(Number)
  const [oldest, oldestMinor] = OLDEST_NODE
  if (major < oldest || (major === oldest && minor < oldestMinor)) {
    stop(`VelmoLink needs Node ${OLDEST_NODE.join('.')} or newer.`)
  }
  process.chdir(fileURLToPath(new URL('..', import.meta.url)))
  const withDesktop = process.argv.includes('with-desktop')
  if (withDesktop && process.platform !== 'linux') stop('The demo and the tests need Debian Linux.')
  const lock = takeLock()
  if (process.platform === 'linux') {
    await installDebianPackages({
      ...FOR_THE_PROGRAM,
      ...(process.argv.includes('with-editor') && FOR_THE_SERVICE),
      ...(withDesktop && FOR_DEMO_AND_TESTS),
    })
  }
  installNpmPackages()
  await buildIfChanged()
  closeSync(lock)
}

/** Lets commands that are begun side by side in a fresh clone wait for each other, until the file is closed. */
const takeLock = () => {
  const file = openSync('package.json', 'r')
  spawnSync('flock', ['3'], { stdio: ['ignore', 'ignore', 'ignore', file] })
  return file
}

/** With its options, apt-get waits for updates of the system that are under way, and tells on its output how far it is. */
const APT_GET = [
  'env',
  'LC_ALL=C.UTF-8',
  'DEBIAN_FRONTEND=noninteractive',
  'apt-get',
  '-q',
  '-oDPkg::Lock::Timeout=300',
  '-oAPT::Status-Fd=1',
]

const installDebianPackages = async (packages) => {
  const missing = Object.keys(packages).filter((name) => !existsSync(packages[name]))
  if (missing.length === 0) return
  const isRoot = process.getuid() === 0
  const aptGet = (...args) => runWithProgress([...(isRoot ? [] : ['sudo']), ...APT_GET, ...args])
  const install = async () => {
    console.log(`Installing ${missing.join(', ')} ...`)
    await aptGet('update')
    return aptGet('install', '--yes', '--no-install-recommends', ...missing)
  }
  const canInstall = isRoot || spawnSync('which', ['sudo']).status === 0
  if (!canInstall || !(await install())) {
    stop(
      `VelmoLink needs Debian packages that root can install with: apt-get install ${missing.join(' ')}`,
    )
  }
}
/** Runs apt-get, and answers whether it worked. Beside its errors, only how far it is gets shown. */
const runWithProgress = async ([program, ...args]) => {
  const child = spawn(program, args, { stdio: ['inherit', 'pipe', 'inherit'] })
  const ended = once(child, 'close')
  for await (const line of createInterface({ input: child.stdout })) {
    const [, size] = /^Need to get (.*) of archives/.exec(line) ?? []
    if (size) {
      showProgress('')
      console.log(`Downloading ${size} ...`)
    }
    const [, percent, what] = /^(?:dl|pm)status:.*?:([\d.]+):(.*)/.exec(line) ?? []
    if (what) showProgress(`${Math.floor(percent)} %  ${what}`)
  }
  showProgress('')
  const [status] = await ended
  return status === 0
}
/** On a terminal each text takes the place of the one before. A log needs none of them. */
const showProgress = (text) => {
  const { isTTY, columns } = process.stdout
  if (isTTY) process.stdout.write(`\r\x1b[K${text.slice(0, columns - 1)}`)
}

const installNpmPackages = () => {
  if (hasNpmPackages()) return
  console.log('Installing npm packages, of about 200 MB ...')
  // On Windows, npm is a script of the shell.
  const { status } = spawnSync('npm ci', { stdio: 'inherit', shell: true })
  if (status !== 0) stop('The npm packages could not be installed.')
}
/** npm keeps a list of what it has installed, whoever asked it to. */
const hasNpmPackages = () => {
  const record = 'node_modules/.package-lock.json'
  if (!existsSync(record)) return false
  const installed = new Set(listNpmPackages(record))
  return listNpmPackages('package-lock.json').every((name) => installed.has(name))
}
/** The packages that every system needs, each with its place and version. */
const listNpmPackages = (path) =>
  Object.entries(JSON.parse(readFileSync(path, 'utf8')).packages)
    .filter(([place, { optional }]) => place && !optional)
    .map(([place, { version }]) => `${place}@${version}`)

const buildIfChanged = async () => {
  // This file is written last, so that a build that was cut off does not count.
  const record = 'dist/.built'
  const builtAt = changedAt(record)
  const sources = ['app', 'tools'].flatMap((folder) =>
    readdirSync(folder, { recursive: true }).map((name) => join(folder, name)),
  )
  if (sources.every((path) => changedAt(path) < builtAt)) return
  const { buildProgram } = await import('./build.mjs')
  await buildProgram()
  writeFileSync(record, '')
}
/** What is not there has never changed: some editors leave links among the sources that lead nowhere. */
const changedAt = (path) => statSync(path, { throwIfNoEntry: false })?.mtimeMs ?? 0

const stop = (reason) => {
  console.error(reason)
  process.exit(1)
}

await setUp()
