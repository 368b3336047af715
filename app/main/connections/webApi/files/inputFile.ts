import { readFile, realpath, stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import { dirname, isAbsolute, relative, sep } from 'node:path'
import { textOf } from '../../../../shared/definitions'
import { sizeLabel } from '../../forModels/sizeLabel'
import { findAsRead } from './findAsRead'

const MAX_FILE_BYTES = 25_000_000

export type FileAccess = {
  userDataPath: string
  /** Whether to read the file. Otherwise only its size is looked up. */
  read: boolean
  /** Hears the state of each file, which changes when somebody writes into it. */
  noteState?: (state: string) => void
}
/** The size is missing where nobody may ask for it yet. */
type InputFile = { path: string; size?: number; bytes?: Buffer<ArrayBuffer> } | { error: string }

/** The file that a model names. It may be any of the user's, but none of this program's: some hold passwords. */
export const inputFile = async (
  value: unknown,
  { userDataPath, read, noteState }: FileAccess,
): Promise<InputFile> => {
  const given = textOf(value).trim()
  const written = given.replace(/^~(?=[\\/]|$)/, homedir)
  if (!isAbsolute(written)) {
    return {
      error: `"${given}" is not a full path - find the file's full path on screen and call again`,
    }
  }
  if (!read && isOnOtherComputer(written)) return { path: written }
  const full = await findAsRead(written)
  const path = full && (await realpath(full).catch(() => null))
  if (!full || !path) return { error: `there is no file at ${given}` }
  try {
    if (await leadsThrough(full, await realpath(userDataPath))) {
      return { error: "files in VelmoLink's own data folder cannot be sent" }
    }
    const info = await stat(path)
    if (!info.isFile()) return { error: `${given} is a folder, not a file` }
    const { size, ino, ctimeMs } = info
    noteState?.(`${ino} ${ctimeMs}`)
    if (size > MAX_FILE_BYTES) {
      return { error: `${given} is ${sizeLabel(size)}, more than the 25 MB a call can send` }
    }
    if (!read) return { path, size }
    const bytes = await readFile(path)
    // The user was told the size. Files in which Linux shows a running program, be it this one with its keys, say that
    // they are empty.
    if (bytes.length === size) return { path, size, bytes }
  } catch {}
  return { error: `${given} cannot be read` }
}

/**
 * Windows signs the user in to any computer that a path names, and from that their password can be found out. So no
 * file there is looked for before the user has seen its name.
 */
const isOnOtherComputer = (path: string) => process.platform === 'win32' && /^[\\/]{2}/.test(path)

/** Whether a file lies in a folder, or behind a link in there: for root, the cookies of our pages do. */
const leadsThrough = async (path: string, folder: string) => {
  for (let place = path; ; place = dirname(place)) {
    if (isWithin(await realpath(place), folder)) return true
    if (place === dirname(place)) return false
  }
}

const isWithin = (path: string, folder: string) => {
  const way = relative(folder, path)
  return way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way)
}
