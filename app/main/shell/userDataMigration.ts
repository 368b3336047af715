import { existsSync } from 'node:fs'
import { mkdir, readdir, readFile, stat } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { removeFile } from '../state/files/filesInUse'
import { NEW_FOLDER, readJson, writeFileAtomic, writeJsonAtomic } from '../state/files/jsonFiles'
import { createStorage } from '../state/storage/storage'

/** The data folder of the program's former brand lay beside the present one. */
const LEGACY_NAMES = new Map([
  ['VelmoLink', 'Zobrinkle'],
  ['VelmoLink-Dev', 'Zobrinkle-Dev'],
])
/** The program's own files. What the browser keeps beside them belongs to the former brand. */
const APP_DATA_ENTRIES = [
  'settings.json',
  'conversations',
  'userMemory.json',
  'credentials.json',
  'projectsCache.json',
  'scheduleLocal.json',
  'overlay-window.json',
]

type Folder = { userDataPath: string; appName: string }
type Outcome =
  | { migrated: false; reason: 'no legacy name' | 'no legacy data' | 'already populated' }
  | { migrated: true; legacyPath: string; copied: string[] }
type Failure = { path: string; error: unknown }

/**
 * Copies the user's data from the folder of the former brand, once. Each file arrives whole. What a copy that
 * failed or was cut off still lacks comes with a later start, but nothing else: the user may have deleted it.
 */
export const migrateUserData = async ({ userDataPath, appName }: Folder): Promise<Outcome> => {
  const legacyName = LEGACY_NAMES.get(appName)
  if (!legacyName) return { migrated: false, reason: 'no legacy name' }
  const legacyPath = join(dirname(userDataPath), legacyName)
  const entries = await entriesOf(legacyPath)
  if (entries.length === 0) return { migrated: false, reason: 'no legacy data' }

  /** The file that lists what is still to be copied. */
  const mark = `${userDataPath}.copying`
  const unfinished = await readJson<string[] | null>(mark, null)
  if (!unfinished && (await entriesOf(userDataPath)).length > 0) {
    return { migrated: false, reason: 'already populated' }
  }
  if (!unfinished) await writeJsonAtomic(mark, entries)

  const wanted = unfinished ?? entries
  const failures: Failure[] = []
  for (const path of wanted) failures.push(...(await copyMissing(legacyPath, userDataPath, path)))
  if (unfinished || failures.length > 0) {
    // The list of chats no longer fits them. When it is missing, the next look at it makes it from the chats.
    await removeFile(createStorage({ userDataPath }).paths.indexPath)
  }
  if (failures.length > 0) {
    const paths = failures.map(({ path }) => path)
    await writeJsonAtomic(mark, paths)
    const cause = failures[0]?.error
    throw new Error(`files that could not be copied: ${failures.length}`, { cause })
  }
  await removeFile(mark)
  return { migrated: true, legacyPath, copied: wanted }
}

/** Which of the program's own entries a folder has. */
const entriesOf = async (folder: string) => {
  const found = await Promise.all(APP_DATA_ENTRIES.map((name) => isThere(join(folder, name))))
  return APP_DATA_ENTRIES.filter((_, at) => found[at])
}
const isThere = async (path: string) => {
  try {
    const entry = await stat(path)
    return entry.isFile() || entry.isDirectory()
  } catch (error) {
    if ((error as { code?: string }).code === 'ENOENT') return false
    throw error
  }
}

/** Answers what failed: it costs nothing but itself. The path is the same in both folders. */
const copyMissing = async (from: string, to: string, path: string): Promise<Failure[]> => {
  try {
    const source = join(from, path)
    const target = join(to, path)
    // The entry may have gone since an earlier start.
    if (!(await isThere(source))) return []
    if ((await stat(source)).isDirectory()) return await copyMissingIn(from, to, path)
    if (!existsSync(target)) await writeFileAtomic(target, await readFile(source))
    return []
  } catch (error) {
    return [{ path, error }]
  }
}
const copyMissingIn = async (from: string, to: string, folder: string) => {
  await mkdir(join(to, folder), NEW_FOLDER)
  const failures: Failure[] = []
  for (const entry of await readdir(join(from, folder), { withFileTypes: true })) {
    const path = join(folder, entry.name)
    const canBeCopied =
      entry.isFile() || entry.isDirectory() || (await isLinkToFile(join(from, path)))
    if (canBeCopied) failures.push(...(await copyMissing(from, to, path)))
  }
  return failures
}
/** A link to a folder could lead round in a circle, or to the whole disk. */
const isLinkToFile = (path: string) =>
  stat(path).then(
    (target) => target.isFile(),
    () => false,
  )
