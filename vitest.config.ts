import { availableParallelism, totalmem } from 'node:os'
import { defineConfig } from 'vitest/config'
import { BaseSequencer, type TestSpecification } from 'vitest/node'

const cores = availableParallelism()
const gigabytes = Math.floor(totalmem() / 1e9)

/** Whatever takes long and begins late holds up the end. Vitest itself knows only how long the last run took. */
const LONG = /\/app\/main\/(run|histories|computerUse\/loop\/everyMoment)|\/tools\/release\//

class LongOnesFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]) {
    const sorted = await super.sort(files)
    return [
      ...sorted.filter(({ moduleId }) => LONG.test(moduleId)),
      ...sorted.filter(({ moduleId }) => !LONG.test(moduleId)),
    ]
  }
}

export default defineConfig({
  test: {
    include: ['{app,tools}/**/*.test.ts'],
    globalSetup: ['app/testing/ownTemporaryFolder.ts', 'app/testing/sameLanguage.ts'],
    setupFiles: 'app/testing/ownSession.ts',
    // Most tests wait for real windows, and each of these takes some 300 MB.
    maxWorkers: Math.max(cores, Math.min(2 * cores, gigabytes)),
    sequence: { sequencer: LongOnesFirst },
    // Real windows take several times as long on a busy machine. What hangs has to leave time for another try.
    testTimeout: 200_000,
    // Beside much other work, one in some thousands still fails by chance. It is tried once more, and the report says so.
    // Where that fails as well, `tools/runTests.mjs` begins its file anew.
    retry: 1,
    hookTimeout: 90_000,
    expect: { poll: { timeout: 60_000 } },
    silent: 'passed-only',
  },
})
