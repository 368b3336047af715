import { access, readdir } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'

/**
 * Where a file is that a model has read on the screen. There an accent that is stored apart from its letter, as names
 * from a Mac have it, looks like any other, and so does the narrow blank in the names of macOS's own screenshots.
 */
export const findAsRead = async (path: string): Promise<string | null> => {
  const isThere = await access(path).then(
    () => true,
    () => false,
  )
  if (isThere) return path
  const folder = dirname(path) === path ? null : await findAsRead(dirname(path))
  if (folder === null) return null
  const names = await readdir(folder).catch(() => [])
  const [name, another] = names.filter((one) => asRead(one) === asRead(basename(path)))
  return name !== undefined && another === undefined ? join(folder, name) : null
}

const asRead = (name: string) => name.normalize('NFKC')
