import { chmod, mkdir } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { temporaryFolder } from '../../../../testing/temporaryFolder'
import { browserUser, createBrowserFolder, removeBrowserFolder } from './browserFolder'

const folderFor = (places: string[]) => {
  const folder = createBrowserFolder(undefined, places)
  onTestFinished(() => removeBrowserFolder(folder))
  return dirname(folder)
}

test('a folder that is missing, takes no files or has too long a name is passed over', async () => {
  const next = await temporaryFolder()
  await chmod(next, 0o755)
  const long = join(next, 'long'.repeat(15))
  await mkdir(long)
  expect(folderFor(['/nowhere', '/proc', long, next])).toBe(next)
})

test.runIf(browserUser)('so is one for root alone, whose browser is somebody else', async () => {
  expect(folderFor([await temporaryFolder(), '/tmp'])).toBe('/tmp')
})
