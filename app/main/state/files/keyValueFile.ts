import { basename } from 'node:path'
import type { z } from 'zod'
import { decodeText } from '../../platform/decodeText'
import { type Debug, summarizeError } from '../debugLog'
import { asSaveError } from './diskErrors'
import { readBytesSync } from './filesInUse'
import { toJson, writeTextAtomicSync } from './jsonFiles'
import { parseOrKeepCopy } from './keptCopies'
import { setInPlaceSync } from './setInPlace'

export type StoredValues = Readonly<Record<string, unknown>>
type Options<Values> = {
  path: string
  /** Has a value for whatever the file lacks, or holds wrongly. Such a value is never written. */
  schema: z.ZodType<Values>
  /** Brings what an earlier version stored up to date. */
  upgrade?: (stored: StoredValues) => StoredValues
  debug?: Debug
}

export type KeyValueFile<Values> = {
  get(): Values
  /** A value that is undefined changes nothing. Defaults can be set on a full disk too. */
  set(changes: Partial<Values>): void
  /** Writes over what somebody else has written into the file since it was opened. */
  writeBack(): void
}

/** A small file of named values. What was set is on the disk when `set` returns. */
export const createKeyValueFile = <Values extends object>({
  path,
  schema,
  upgrade = (stored) => stored,
  debug,
}: Options<Values>): KeyValueFile<Values> => {
  /** What the file holds, or null while there is none or it cannot be read. It is looked for again before a change. */
  let stored: StoredValues | null = null
  const defaults = schema.parse({})
  let values = defaults
  const keep = (text: string) => {
    stored = JSON.parse(text)
    values = schema.parse(stored)
  }

  const open = () => {
    const given = readTextSync(path)
    if (given === null) return
    const found = parseOrKeepCopy({ path, text: given, isUsable, debug }) ?? {}
    const text = toJson(upgrade(found))
    keep(text)
    if (text !== toJson(found)) writeTextAtomicSync(path, text)
  }
  try {
    open()
  } catch (error) {
    // The disk may be full, and the program starts all the same.
    debug?.('state.fileRefused', { file: basename(path), ...summarizeError(error) })
  }

  return {
    get: () => structuredClone(values),
    set: (changes) => {
      if (!stored) open()
      const given = Object.entries(changes).filter(([, value]) => value !== undefined)
      const text = toJson({ ...stored, ...Object.fromEntries(given) })
      try {
        writeTextAtomicSync(path, text)
      } catch (error) {
        // Whoever signs out has to be gone from the disk, though it has no room for another file.
        const isDefault = given.every(([name, value]) => value === defaults[name as keyof Values])
        if (!isDefault || !setInPlaceSync(path, given)) throw error
      }
      keep(text)
    },
    writeBack: () => {
      const text = stored && toJson(stored)
      const found = readTextSync(path)
      if (text && found !== null && text !== found) writeTextAtomicSync(path, text)
    },
  }
}

const readTextSync = (path: string) => {
  try {
    const bytes = readBytesSync(path)
    return bytes && decodeText(bytes)
  } catch (error) {
    throw asSaveError(error)
  }
}
const isUsable = (content: unknown): content is StoredValues =>
  content instanceof Object && !Array.isArray(content)
