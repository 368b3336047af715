import { availableParallelism, totalmem } from 'node:os'
import { defineConfig } from 'vitest/config'

const cores = availableParallelism()
const gigabytes = Math.floor(totalmem() / 1e9)

export default defineConfig({
  test: {
    include: ['{app,tools}/**/*.test.ts'],
    // Most of them wait for real windows, each with some 300 MB of these.
    maxWorkers: Math.max(cores, Math.min(2 * cores, gigabytes)),
    // Real windows take several times as long on a busy machine.
    testTimeout: 300_000,
    hookTimeout: 90_000,
    expect: { poll: { timeout: 60_000 } },
    silent: 'passed-only',
  },
})
