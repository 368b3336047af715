import { basename, resolve } from 'node:path'
import { readOutput } from '../../platform/commands'

const MAX_HOPS = 16
/** This process starts what the user opens in the Dock or the Finder. */
const LAUNCHD = 1

type Ancestor = { ppid: number; executable: string }
type Search = {
  ppid: number
  /** Our own application's folder. Its helpers may have started it anew. */
  ownBundle: string
  read?: (pid: number) => Ancestor | null
}

let origin: string | null | undefined

/**
 * Names the application that started this one, since macOS checks its permissions for the screen and the keyboard
 * instead of ours. Null when the system itself has started us, and on other systems.
 */
export const thisProcess = () => {
  if (process.platform !== 'darwin') return null
  if (origin === undefined) {
    origin = find({ ppid: process.ppid, ownBundle: resolve(process.execPath, '../../..') })
  }
  return origin
}

/** Names the topmost ancestor: the terminal, not the shell in it. */
export const find = ({ ppid, ownBundle, read = readProcess }: Search) => {
  let top: Ancestor | null = null
  for (let pid = ppid, hops = 0; pid > LAUNCHD && hops < MAX_HOPS; hops++) {
    const ancestor = read(pid)
    if (!ancestor) break
    top = ancestor
    pid = ancestor.ppid
  }
  return top && !top.executable.startsWith(`${ownBundle}/`) ? appName(top.executable) : null
}

/** A helper deep inside an application goes by the application's name. */
export const appName = (executable: string) => {
  const [bundle = ''] = executable.split('.app/Contents/')
  return basename(bundle)
}

/** Null for a process that has gone. */
export const readProcess = (pid: number): Ancestor | null => {
  const told = readOutput('/bin/ps', ['-o', 'ppid=,comm=', '-p', String(pid)])
  const [, ppid, executable] = /^ *(\d+) +(.*\S)/.exec(told) ?? []
  return ppid && executable ? { ppid: Number(ppid), executable } : null
}
