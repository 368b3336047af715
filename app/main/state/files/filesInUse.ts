import { readFileSync, renameSync, rmSync } from 'node:fs'
import { readFile, rename, rm } from 'node:fs/promises'
import { setTimeout as wait } from 'node:timers/promises'

const RENAME_RETRIES_WIN32 = 20
const RENAME_RETRY_MS = 25

/**
 * Windows refuses to replace a file that anybody has open, and often to move, delete or read it. As a rule that is over
 * in a moment: a virus scanner, say, looks at each new file.
 */
const isPassing = (error: unknown, retries: number) =>
  process.platform === 'win32' &&
  ['EPERM', 'EBUSY'].includes((error as { code?: string }).code ?? '') &&
  retries < RENAME_RETRIES_WIN32

export const onceFree = async <Result>(operation: () => Promise<Result>) => {
  for (let retries = 0; ; retries++) {
    try {
      return await operation()
    } catch (error) {
      if (!isPassing(error, retries)) throw error
      await wait(RENAME_RETRY_MS)
    }
  }
}
export const onceFreeSync = <Result>(operation: () => Result) => {
  for (let retries = 0; ; retries++) {
    try {
      return operation()
    } catch (error) {
      if (!isPassing(error, retries)) throw error
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, RENAME_RETRY_MS)
    }
  }
}

export const renameOver = (temporary: string, path: string) =>
  onceFree(() => rename(temporary, path))
export const renameOverSync = (temporary: string, path: string) =>
  onceFreeSync(() => renameSync(temporary, path))

/** Does nothing where there is no such file. */
export const removeFile = (path: string) => onceFree(() => rm(path, { force: true }))
export const removeFileSync = (path: string) => onceFreeSync(() => rmSync(path, { force: true }))

/** What a file holds, or null when there is none. */
export const readBytes = (path: string) => onceFree(() => readFile(path)).catch(nullIfMissing)
export const readBytesSync = (path: string) => {
  try {
    return onceFreeSync(() => readFileSync(path))
  } catch (error) {
    return nullIfMissing(error)
  }
}
const nullIfMissing = (error: unknown) => {
  if ((error as { code?: string }).code === 'ENOENT') return null
  throw error
}
