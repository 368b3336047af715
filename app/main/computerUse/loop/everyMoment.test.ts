import { describe, expect, test } from 'vitest'
import { disturbRun } from '../../../testing/runs/disturbed/disturbRun'
import { DISTURBANCES } from '../../../testing/runs/disturbed/startDisturbedProgram'

describe.each([
  { provider: 'openai', hasSafetyChecks: true },
  { provider: 'anthropic' },
  { provider: 'meta' },
  { provider: 'openai', restartsAtCards: true, autonomousMode: true },
])('%o: each act happens once', (options) => {
  test.each(DISTURBANCES)('whenever this comes: %s', async (what) => {
    const { moments, problems } = await disturbRun(options)
    expect(problems).toEqual([])
    const runs = Array.from({ length: moments }, async (_, index) => {
      const disturbance = { at: index + 1, what }
      const { problems, ends } = await disturbRun({ ...options, disturbance })
      return problems.length > 0 ? [{ ...disturbance, problems, ends }] : []
    })
    expect((await Promise.all(runs)).flat()).toEqual([])
  })
})
