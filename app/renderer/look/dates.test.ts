import { expect, test, vi } from 'vitest'
import { dayText, timeText } from './dates'

test.each([
  { at: 0, isTime: true },
  { at: 1e16, isTime: false },
  { at: Number.NaN, isTime: false },
])('an entry from $at is shown, whether that is a time or not', ({ at, isTime }) => {
  for (const text of [dayText(at), timeText(at)]) expect(text !== '').toBe(isTime)
})

test('a window that has stayed open on a journey tells times as the clocks show them there', () => {
  const evening = Date.parse('2026-07-04T20:30:00Z')
  const told = ['America/New_York', 'Asia/Tokyo'].map((zone) => {
    vi.stubEnv('TZ', zone)
    return [dayText(evening), timeText(evening).replace(/\s/g, ' ')]
  })
  expect(told).toEqual([
    ['Jul 4', '7/4/26, 4:30 PM'],
    ['Jul 5', '7/5/26, 5:30 AM'],
  ])
})
