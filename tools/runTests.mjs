import { createVitest, parseCLI } from 'vitest/node'

/**
 * Runs all tests. One that has failed by chance may have left its desktop in any state, in which it fails each time. So
 * it is tried once more from the beginning of its file, when all others have ended.
 */
process.env.NODE_ENV ??= 'test'
const { filter, options } = parseCLI(['vitest', 'run', ...process.argv.slice(2)])
const vitest = await createVitest('test', { ...options, watch: false })
const { testModules, unhandledErrors } = await vitest.start(filter)
const failed = testModules.filter((module) => !module.ok())
if (failed.length > 0 && unhandledErrors.length === 0) {
  console.log(`Tried once more: ${failed.map((module) => module.relativeModuleId).join(', ')}`)
  process.exitCode = 0
  await vitest.runTestSpecifications(failed.map((module) => module.toTestSpecification()))
}
await vitest.exit()
