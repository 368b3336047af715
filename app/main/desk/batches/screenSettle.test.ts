import { expect, test, vi } from 'vitest'
import type { InputAction } from '../../input/inputAction'
import { plan, sameFrame, settle } from './screenSettle'

const PIXELS = 320 * 208
const frame = (value = 100) => Buffer.alloc(PIXELS * 4, value)
const withChanged = (pixels: number) => frame().fill(200, 0, pixels * 4)

type Scene = {
  /** What the screen shows at each look, the last of them from then on. */
  shows?: (number | null)[]
  looksFor?: number
  /** After how many looks the agent's turn ends. */
  looks?: number
}
/** A screen on a clock of its own. */
const watch = ({ shows = [1], looksFor = 100, looks = Number.POSITIVE_INFINITY }: Scene) => {
  let time = 0
  let looked = 0
  const waits: number[] = []
  const screen: Omit<Parameters<typeof settle>[0], 'floorMs' | 'ceilingMs'> = {
    probe: async () => {
      const value = shows[Math.min(looked++, shows.length - 1)]
      time += looksFor
      return value ? frame(value) : null
    },
    wait: async (ms) => {
      time += ms
      waits.push(ms)
    },
    active: () => looked < looks,
    now: () => time,
  }
  return { screen, waits }
}
const CHANGING = Array.from({ length: 50 }, (_, at) => (at % 2 ? 50 : 150))

test.each<{ why: string; scene: Scene; floorMs: number; ceilingMs?: number; expected: object }>([
  {
    why: 'changes end the wait with the first two pictures that match',
    scene: { shows: [...CHANGING.slice(0, 4), 10] },
    floorMs: 250,
    expected: { stable: true, probes: 6, waitedMs: 600 },
  },
  {
    why: 'what matches before the floor may still begin to change',
    scene: { shows: [1, 1, 1, 90, 150, 150], looksFor: 50 },
    floorMs: 350,
    expected: { stable: true, probes: 6, waitedMs: 550 },
  },
  {
    why: 'pictures are far enough apart to show a change, however quickly they are taken',
    scene: { looksFor: 2 },
    floorMs: 150,
    expected: { stable: true, probes: 3, waitedMs: 202 },
  },
  {
    why: 'a screen that never stands still',
    scene: { shows: CHANGING },
    floorMs: 250,
    ceilingMs: 1450,
    expected: { stable: false, probes: 15, waitedMs: 1500 },
  },
  {
    why: 'a screen that gives no picture',
    scene: { shows: [1, null] },
    floorMs: 600,
    expected: { stable: false, probed: false, probes: 1, waitedMs: 1800 },
  },
  {
    why: "the end of the agent's turn",
    scene: { shows: CHANGING, looks: 2 },
    floorMs: 300,
    expected: { stable: false, probes: 2, waitedMs: 200 },
  },
])('$why', async ({ scene, floorMs, ceilingMs = 1800, expected }) => {
  const outcome = await settle({ ...watch(scene).screen, floorMs, ceilingMs })
  expect(outcome).toEqual({ probed: true, probeMs: scene.looksFor ?? 100, ...expected })
})

test('a still screen costs nothing beyond the floor, once it is known how long a look takes', async () => {
  const { screen, waits } = watch({})
  const outcome = await settle({ ...screen, floorMs: 600, ceilingMs: 1800, probeMs: 100 })
  expect(outcome).toMatchObject({ stable: true, probes: 2, waitedMs: 600 })
  expect(waits).toEqual([400])
})

test('a clock that the user sets back does not hold the wait', async () => {
  const time = Date.now()
  let looked = 0
  vi.spyOn(Date, 'now').mockImplementation(() => time - 3_600_000 * looked)
  await settle({
    probe: async () => frame(CHANGING[looked++ % 2]),
    wait: (ms) => new Promise((resolve) => setTimeout(resolve, ms)),
    active: () => looked < 100,
    floorMs: 50,
    ceilingMs: 150,
  })
  vi.restoreAllMocks()
  expect(looked).toBeLessThan(5)
})

const CLICK: InputAction = { type: 'clickAt', x: 1, y: 2 }
const ENTER: InputAction = { type: 'keyTap', key: 'enter' }
test.each<{ batch: InputAction[]; ending?: InputAction; span?: [number, number] }>([
  { batch: [{ ...CLICK, afterMs: 600 }], ending: CLICK, span: [300, 1800] },
  {
    batch: [
      { ...CLICK, afterMs: 600 },
      { ...ENTER, afterMs: 250 },
    ],
    ending: ENTER,
    span: [250, 1450],
  },
  { batch: [ENTER], ending: ENTER, span: [250, 1450] },
  { batch: [CLICK, { type: 'moveMouse', x: 3, y: 4 }], span: [250, 1450] },
  { batch: [CLICK, { type: 'wait', ms: 2000 }] },
  { batch: [{ type: 'moveMouse', x: 3, y: 4 }] },
  { batch: [] },
])('$batch.length actions are followed by a wait of $span ms', ({ batch, ending, span }) => {
  const before = structuredClone(batch)
  const planned = plan(batch)
  expect(batch).toEqual(before)
  if (!span) return expect(planned).toBeNull()
  const [floorMs, ceilingMs] = span
  const actions = [...batch.slice(0, -1), ending ?? batch.at(-1)]
  expect(planned).toStrictEqual({ actions, floorMs, ceilingMs })
})

test.each([
  { what: 'equal frames', other: frame(), same: true },
  { what: 'noise', other: frame(110), same: true },
  { what: 'a blinking caret', other: withChanged(40), same: true },
  { what: 'a menu', other: withChanged(400), same: false },
  { what: 'another size', other: frame().subarray(4), same: false },
  { what: 'no frame', other: null, same: false },
])('$what: the same screen is $same', ({ other, same }) => {
  expect(sameFrame(frame(), other)).toBe(same)
})
