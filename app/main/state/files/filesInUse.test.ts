import { afterEach, expect, test, vi } from 'vitest'
import { onceFree, onceFreeSync } from './filesInUse'

afterEach(() => void vi.unstubAllGlobals())

const LONG = 100

test.each([
  { what: 'a new file that a scanner looks at', code: 'EBUSY', times: 3, tries: 4, ok: true },
  { what: 'a file that somebody reads', code: 'EPERM', times: 3, tries: 4, ok: true },
  { what: 'a file that stays open', code: 'EBUSY', times: LONG, tries: 21, ok: false },
  { what: 'a full disk', code: 'ENOSPC', times: LONG, tries: 1, ok: false },
  { what: 'a file of Linux', on: 'linux', code: 'EPERM', times: LONG, tries: 1, ok: false },
])('Windows is asked again only for what passes: $what', async (row) => {
  const { code, times, on = 'win32' } = row
  vi.stubGlobal('process', Object.create(process, { platform: { value: on } }))
  const start = () => {
    const told = { tries: 0, ok: false }
    const operate = () => {
      told.tries += 1
      if (told.tries <= times) throw Object.assign(new Error(), { code })
      told.ok = true
    }
    return { told, operate }
  }
  const [one, other] = [start(), start()]
  await onceFree(async () => one.operate()).catch(() => {})
  try {
    onceFreeSync(other.operate)
  } catch {}
  const expected = { tries: row.tries, ok: row.ok }
  expect([one.told, other.told]).toEqual([expected, expected])
})
