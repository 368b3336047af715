import { spawn } from 'node:child_process'
import './setUp.mjs'

const given = process.argv.slice(2)
if (process.platform === 'linux') {
  // npm runs this in a shell, which ends at a signal without passing it on.
  const parent = process.ppid
  const endWithParent = () => {
    if (process.ppid !== parent) process.kill(process.pid, 'SIGTERM')
  }
  setInterval(endWithParent, 500).unref()
  await import('../dist/main.js')
} else if (process.platform === 'darwin') {
  const { openOnMac } = await import('./openOnMac.mjs')
  openOnMac(given)
} else {
  spawn(['npx electron .', ...given].join(' '), { stdio: 'inherit', shell: true })
}
