import { spawn } from 'node:child_process'
import './setUp.mjs'

if (process.platform === 'linux') {
  // npm runs this in a shell, which ends at a signal without passing it on.
  const parent = process.ppid
  const endWithParent = () => {
    if (process.ppid !== parent) process.kill(process.pid, 'SIGTERM')
  }
  setInterval(endWithParent, 500).unref()
  await import('../dist/main.js')
} else {
  spawn('npx', ['electron', '.', ...process.argv.slice(2)], { stdio: 'inherit', shell: true })
}
