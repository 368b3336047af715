import { randomBytes } from 'node:crypto'
import { closeSync, fsyncSync, mkdirSync, openSync, statSync, writeFileSync } from 'node:fs'
import { mkdir, open, readdir, writeFile } from 'node:fs/promises'
import { basename, dirname, join, resolve } from 'node:path'
import { createQueues } from '../../../shared/queues'
import { parseJson } from '../../platform/parseJson'
import { asSaveError } from './diskErrors'
import { readBytes, removeFile, removeFileSync, renameOver, renameOverSync } from './filesInUse'

const TEMPORARY = /\.\d+\.[0-9a-f]{8}\.tmp$/

export const NEW_FOLDER = { recursive: true, mode: 0o700 } as const
/** With `flush` the content is on the disk, and not only on its way there, when the write has ended. */
const NEW_FILE = { flag: 'wx', mode: 0o600, flush: true } as const

const writeQueues = createQueues()
/** The names of the files that are being written. Each is unique. */
const temporariesInUse = new Set<string>()

/** What a file holds, or the fallback when there is none. Text that is no JSON fails. */
export const readJson = async <Value>(path: string, fallback: Value): Promise<Value> => {
  const text = await readText(path)
  return text === null ? fallback : parseFile(path, text)
}
/** The content of a file whose text was read already. */
export const parseFile = <Value>(path: string, text: string): Value => {
  try {
    return parseJson(text)
  } catch {
    // The parser's own error quotes the text, which is the user's, and errors are logged.
    throw new SyntaxError(`The file ${basename(path)} is damaged: it holds no valid JSON.`)
  }
}

/** The text of a file, or null when there is none. */
export const readText = async (path: string) =>
  // Asked for text, Node decodes it piece by piece, which takes twice as long for a long chat.
  (await readBytes(path))?.toString() ?? null

/** Fails while the disk with the data folder is away: its files are not missing, and will be back. */
export const expectFolderOf = (path: string) => {
  statSync(dirname(path))
}

/** Replaces a file whole or not at all, whatever ends in between. Writes land in the order asked for. */
export const writeJsonAtomic = async (path: string, data: unknown) =>
  // The text is made now, since the data may change in place while earlier writes are still under way.
  writeInOrder(path, toJson(data))

/** Does the same with what is text already. */
export const writeInOrder = (path: string, text: string | Buffer) =>
  writeQueues(resolve(path), () => writeFileAtomic(path, text))

export const toJson = (data: unknown) => {
  const text = JSON.stringify(data, null, 2)
  if (text === undefined) throw new TypeError(`${typeof data} cannot be saved`)
  return text
}

/** Replaces a file that nobody else writes meanwhile. */
export const writeFileAtomic = async (path: string, content: string | Buffer) => {
  const temporary = temporaryName(path)
  temporariesInUse.add(basename(temporary))
  try {
    await mkdir(dirname(path), NEW_FOLDER)
    await writeFile(temporary, content, NEW_FILE)
    await renameOver(temporary, path)
    await flushFolder(dirname(path))
  } catch (error) {
    await removeFile(temporary).catch(() => {})
    throw asSaveError(error)
  } finally {
    temporariesInUse.delete(basename(temporary))
  }
}
const temporaryName = (path: string) =>
  `${path}.${process.pid}.${randomBytes(4).toString('hex')}.tmp`

/** Holds up the program until it is done, so it is only for small files. */
export const writeTextAtomicSync = (path: string, text: string | Buffer) => {
  const temporary = temporaryName(path)
  try {
    mkdirSync(dirname(path), NEW_FOLDER)
    writeFileSync(temporary, text, NEW_FILE)
    renameOverSync(temporary, path)
    flushFolderSync(dirname(path))
  } catch (error) {
    try {
      removeFileSync(temporary)
    } catch {
      // The disk's first error says more.
    }
    throw asSaveError(error)
  }
}

/** Until the folder is flushed, a new name in it may be lost with the power. Windows has no such call. */
const flushFolder = async (path: string) => {
  if (process.platform === 'win32') return
  const folder = await open(path)
  try {
    await folder.sync()
  } catch (error) {
    if (!isUnknownCall(error)) throw error
  } finally {
    await folder.close()
  }
}

const flushFolderSync = (path: string) => {
  if (process.platform === 'win32') return
  const folder = openSync(path, 'r')
  try {
    fsyncSync(folder)
  } catch (error) {
    if (!isUnknownCall(error)) throw error
  } finally {
    closeSync(folder)
  }
}
/** Some shared folders can flush files only. */
const isUnknownCall = (error: unknown) => (error as { code?: string }).code === 'EINVAL'

/** Removes the files of writes that were cut off. */
export const removeLeftovers = async (folder: string) => {
  // The process id in the name would not tell: in a container each start may have the same.
  const isLeftover = (name: string) => TEMPORARY.test(name) && !temporariesInUse.has(name)
  const names = await readdir(folder)
  // A write that ended since then has taken its file along.
  const remove = (name: string) => removeFile(join(folder, name))
  await Promise.all(names.filter(isLeftover).map(remove))
}
