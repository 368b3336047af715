import { spawn } from 'node:child_process'
import './setUp.mjs'

if (process.platform === 'linux') {
  // A signal to npm ends the shell between us, which does not pass it on.
  const parent = process.ppid
  setInterval(() => process.ppid === parent || process.kill(process.pid, 'SIGTERM'), 500).unref()
  await import('../dist/main.js')
} else {
  spawn('npx', ['electron', '.', ...process.argv.slice(2)], { stdio: 'inherit', shell: true })
}
