/** Runs very many random histories on all cores, or tells one of them that has gone wrong: `npm run histories -- 4711`. */
import { fork } from 'node:child_process'
import { once } from 'node:events'
import { availableParallelism } from 'node:os'
import { stdout } from 'node:process'

const ALL = 1000

const [seed, count] = process.argv.slice(2).map(Number)
const print = stdout.write.bind(stdout)

if (seed === undefined) {
  const first = Date.now() % 1e9
  const share = Math.ceil(ALL / availableParallelism())
  print(`${ALL} histories, with the seeds from ${first} on\n`)
  const codes = Array.from({ length: availableParallelism() }, async (_, at) => {
    const [code] = await once(
      fork(String(process.argv[1]), [`${first + at * share}`, `${share}`]),
      'exit',
    )
    return code
  })
  process.exitCode = (await Promise.all(codes)).every((code) => code === 0) ? 0 : 1
} else {
  // The log of so many programs would be for nobody.
  stdout.write = () => true
  const { runHistories } = await import('./runHistories')
  const { runHistory } = await import('./runHistory')
  if (count) {
    const failed = await runHistories({ first: seed, count })
    for (const { seed, problems, before } of failed) {
      print(`${seed}: ${problems.join('\n')}\n${before.join('\n')}\n`)
    }
    process.exit(failed.length > 0 ? 1 : 0)
  }
  const { happened, problems } = await runHistory(seed)
  print(`${happened.join('\n')}\n`)
  process.exit(problems.length > 0 ? 1 : 0)
}
