import { existsSync } from 'node:fs'
import { dirname, join } from 'node:path'

/** The folder of the program's package, above the folder of any of its files. */
export const findRoot = (folder: string): string =>
  existsSync(join(folder, 'package.json')) ? folder : findRoot(dirname(folder))
