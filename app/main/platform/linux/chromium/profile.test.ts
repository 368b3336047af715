import { mkdir } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { temporaryFolder } from '../../../../testing/temporaryFolder'
import { createProfile, removeProfile } from './profile'

test('a folder that is missing, takes no files or has too long a name is passed over', async () => {
  const next = await temporaryFolder()
  const long = join(next, 'long'.repeat(15))
  await mkdir(long)
  const profile = createProfile(['/nowhere', '/proc', long, next])
  onTestFinished(() => removeProfile(profile))
  expect(dirname(profile)).toBe(next)
})
