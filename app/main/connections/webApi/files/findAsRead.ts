import { access, readdir } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { asRead } from '../../../../shared/asRead'

/**
 * Finds a file by its name as a model has read it on the screen, where some letters look alike: names from a Mac may
 * hold an accent apart from its letter, and those of its screenshots a narrow blank.
 */
export const findAsRead = async (path: string): Promise<string | null> => {
  const error = await access(path).then(
    () => null,
    ({ code }) => code,
  )
  if (error === null) return path
  // A path that is too long for the system may have a hundred thousand folders.
  const mayBeThere = error === 'ENOENT' && dirname(path) !== path
  const folder = mayBeThere ? await findAsRead(dirname(path)) : null
  if (folder === null) return null
  const names = await readdir(folder).catch(() => [])
  const [name, another] = names.filter((one) => asRead(one) === asRead(basename(path)))
  return name !== undefined && another === undefined ? join(folder, name) : null
}
