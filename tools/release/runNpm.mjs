import { spawnSync } from 'node:child_process'

export const runNpm = (folder, command) => {
  // On Windows, npm is a script of the shell.
  const { status } = spawnSync(`npm ${command}`, { cwd: folder, stdio: 'inherit', shell: true })
  if (status !== 0) throw new Error(`"npm ${command}" has failed.`)
}
