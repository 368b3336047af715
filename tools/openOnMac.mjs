import { spawn, spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { resolve } from 'node:path'
import { MAC_REASONS } from './macReasons.mjs'

const RUNTIME = resolve('node_modules/electron/dist/Electron.app')
const EXECUTABLE = `${RUNTIME}/Contents/MacOS/Electron`
const INFO = `${RUNTIME}/Contents/Info.plist`
/** Electron's own reasons do not include this one. */
const REASON = 'NSAppleEventsUsageDescription'

/**
 * Opens the checkout as an application of its own. As a child of the terminal it would have the terminal's
 * permissions, and none of those that its user has granted.
 */
export const openOnMac = (given) => {
  prepareRuntime()
  const variables = Object.entries(process.env).filter(([name]) => /^(VL_|DEBUG_)/.test(name))
  const program = [process.cwd(), ...given]
  // Ctrl+C reaches only what the terminal has started.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => end(program))
  spawn(
    'open',
    [
      ...['-n', '-W', '-a', RUNTIME],
      ...variables.flatMap(([name, value]) => ['--env', `${name}=${value}`]),
      ...['--args', ...program],
    ],
    { stdio: 'inherit' },
  )
}

const prepareRuntime = () => {
  if (!existsSync(RUNTIME)) {
    console.log('Downloading Electron ...')
    run('npx', 'install-electron')
  }
  if (!existsSync(INFO) || readFileSync(INFO).includes(REASON)) return
  // The signature covers the text. The user's permissions hold for this one signature.
  const isReady =
    run('plutil', '-replace', REASON, '-string', MAC_REASONS[REASON], INFO) &&
    run('codesign', '--force', '--sign', '-', '--deep', RUNTIME)
  if (isReady) return
  run('plutil', '-remove', REASON, INFO)
  console.error('Electron could not be signed anew, so VelmoLink cannot place other windows.')
}
const run = (program, ...args) => spawnSync(program, args, { stdio: 'inherit' }).status === 0

const end = (program) => {
  const command = [EXECUTABLE, ...program].join(' ')
  const { stdout } = spawnSync('ps', ['-axww', '-o', 'pid=,command='], { encoding: 'utf8' })
  for (const line of stdout.split('\n')) {
    const [, processId, running] = /^\s*(\d+)\s+(.*)$/.exec(line) ?? []
    if (running === command) process.kill(Number(processId))
  }
}
