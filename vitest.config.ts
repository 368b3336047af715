import { defineConfig } from 'vitest/config'

export default defineConfig({
  test: {
    include: ['{app,tools}/**/*.test.ts'],
    // Real windows take several times as long on a busy machine.
    testTimeout: 180_000,
    // Real windows on a busy machine: a failure by chance is tried once more, and the report says so.
    retry: 1,
    hookTimeout: 90_000,
    silent: 'passed-only',
  },
})
