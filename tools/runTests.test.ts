import { spawnSync } from 'node:child_process'
import { symlink, writeFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../app/testing/temporaryFolder'

test.each([
  { failures: 1, status: 0 },
  { failures: 2, status: 1 },
])('a file whose tests have failed $failures times ends with $status', async (row) => {
  const cwd = await temporaryFolder()
  await symlink(resolve('node_modules'), join(cwd, 'node_modules'))
  const content = `
    import { appendFileSync, readFileSync } from 'node:fs'
    import { expect, test } from 'vitest'
    appendFileSync('starts', '.')
    test('works later', () => expect(readFileSync('starts').length).toBeGreaterThan(${row.failures}))`
  await writeFile(join(cwd, 'later.test.js'), content)
  const { status } = spawnSync(process.execPath, [resolve('tools/runTests.mjs'), '-t', 'later'], {
    cwd,
  })
  expect(status).toBe(row.status)
})
