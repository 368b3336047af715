import { totalmem } from 'node:os'
import { expect, test, vi } from 'vitest'
import { cpuLoadPct, cpuTimes, macAvailableBytes, memFreePct, sample } from './systemSample'

test('the times of all processors are added up', () => {
  const times = { user: 100, nice: 0, sys: 50, idle: 800, irq: 0 }
  const others = { user: 200, nice: 0, sys: 100, idle: 700, irq: 0 }
  expect(cpuTimes([{ times }, { times: others }])).toEqual({ total: 1950, idle: 1500 })
})

test.each([
  [{ total: 2000, idle: 1550 }, 25],
  [{ total: 2000, idle: 800 }, 100],
  [{ total: 2000, idle: 1800 }, 0],
  [{ total: 1000, idle: 800 }, null],
])('from 1000, of them 800 idle, to %o the load is %s', (second, load) => {
  expect(cpuLoadPct({ total: 1000, idle: 800 }, second)).toBe(load)
})

const vmStat = `Mach Virtual Memory Statistics: (page size of 16384 bytes)
Pages free:                                3950.
Pages active:                            219386.
Pages inactive:                          215847.
Pages speculative:                          257.
Pages wired down:                        119035.
`
const available = (3950 + 257 + 215847) * 16384

test('macOS also has what its caches would give back', async () => {
  expect(macAvailableBytes(vmStat)).toBe(available)
  const percent = await memFreePct({ platform: 'darwin', vmStat: async () => vmStat })
  expect(percent).toBe(Math.round((100 * available) / totalmem()))
})

test.each(['', vmStat.replace('speculative', 'other'), vmStat.replace('page size', 'size')])(
  'memory that cannot be told is unknown, not none',
  async (text) => {
    expect(await memFreePct({ platform: 'darwin', vmStat: async () => text })).toBe(null)
  },
)

test('without vm_stat it is unknown too', async () => {
  vi.stubEnv('PATH', '')
  expect(await memFreePct({ platform: 'darwin' })).toBe(null)
  vi.unstubAllEnvs()
})

test('this machine has processors, memory and a load', async () => {
  const { cpuCores, ramMb, arch, osVersion, cpuLoadPct, memFreePct } = await sample()
  expect(Math.min(cpuCores ?? 0, ramMb, arch.length, osVersion.length)).toBeGreaterThan(0)
  for (const percent of [cpuLoadPct, memFreePct]) {
    expect(percent).toBeGreaterThanOrEqual(0)
    expect(percent).toBeLessThanOrEqual(100)
  }
})
