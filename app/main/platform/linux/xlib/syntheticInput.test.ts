import { afterAll, expect, onTestFinished, test } from 'vitest'
import { startPlatform } from '../../../../testing/desktop/startPlatform'
import { switchTypingAid, toggleUsersKey } from '../../../../testing/desktop/usersKeyboard'
import { actUntil, waitUntil } from '../../../../testing/waitUntil'
import { switchLayout } from './keyboardState'
import { loadSyntheticInput } from './syntheticInput'
import { getXDisplay } from './xDisplay'
import { getSyntheticDevices } from './xtest'

const { desktop, openWindow, end } = await startPlatform()
afterAll(end)
const { ask } = desktop
const input = loadSyntheticInput()

const { page } = await openWindow('records', '<textarea autofocus></textarea>')
await page.evaluate(`
  received = []
  held = new Set()
  const tell = (event, what) => {
    const modifiers = ['ctrl', 'alt', 'shift', 'meta'].filter((name) => event[name + 'Key'])
    received.push([...modifiers, what].join('+'))
  }
  addEventListener('keydown', (event) => {
    held.add(event.code)
    if (!/Control|Alt|Shift|Meta/.test(event.key)) tell(event, event.key)
  }, true)
  addEventListener('keyup', (event) => held.delete(event.code), true)
  for (const type of ['mousedown', 'mouseup', 'dblclick']) {
    addEventListener(type, (event) => tell(event, type + event.button), true)
  }
  addEventListener('wheel', (event) => tell(event, 'wheel' + Math.sign(event.deltaX) + Math.sign(event.deltaY)), true)
`)
/** All that the page was told since the last time. */
const takeReceived = async () => {
  input.keyTap('escape')
  await waitUntil('the last key has come up', () =>
    page.evaluate(`received.includes('Escape') && !held.has('Escape')`),
  )
  expect(await page.evaluate('[...held]')).toEqual([])
  const received = await page.evaluate<string[]>('received.splice(0)')
  return received.slice(0, -1)
}

test.each([
  { key: 'a', gives: 'a' },
  { key: 'A', gives: 'shift+A' },
  { key: 'a', modifiers: ['control', 'shift'], gives: 'ctrl+shift+A' },
  { key: 'A', modifiers: ['control'], gives: 'ctrl+a' },
  { key: '+', modifiers: ['alt'], gives: 'alt+shift++' },
  { key: 'left', modifiers: ['right_shift'], gives: 'shift+ArrowLeft' },
  { key: 'pagedown', gives: 'PageDown' },
  { key: 'insert', gives: 'Insert' },
])('$modifiers $key arrives as $gives', async ({ key, modifiers, gives }) => {
  input.keyTap(key, modifiers)
  expect(await takeReceived()).toEqual([gives])
})

const SHIFT_KEY = 50
const CONTROL_KEY = 37
const Z_KEY = 52
const tapUsersKey = (code: number) => {
  toggleUsersKey(code, 'down')
  toggleUsersKey(code, 'up')
}
const keyboardOf = (...args: string[]) => ask('setxkbmap', ...args)
test.each([
  { why: 'a Latin layout', prepare: () => keyboardOf('us') },
  { why: 'the user changed it', prepare: () => keyboardOf('de') },
  { why: 'Latin comes second', prepare: () => keyboardOf('ru,us') },
  { why: 'there are no Latin letters', prepare: () => keyboardOf('ru') },
  {
    why: 'the keyboard of the user has another layout',
    prepare: async () => {
      await keyboardOf('us')
      await keyboardOf('-device', String(getSyntheticDevices().keyboard), 'de')
      // Programs know the layout of the keyboard that was used last.
      tapUsersKey(SHIFT_KEY)
    },
  },
  {
    why: 'caps lock is on',
    prepare: () => {
      input.keyTap('capslock')
      onTestFinished(async () => {
        input.keyTap('capslock')
        await takeReceived()
      })
    },
  },
])(
  'every character arrives while $why',
  // A program that is very busy may learn too late which character a key gives now.
  { retry: 2 },
  async ({ prepare }) => {
    await prepare()
    const text = 'zZyY;@/ жЖ €漢🎉 '
    await page.fill('textarea', '')
    for (const character of text) input.keyTap(character)
    input.keyTap('numpad_7')
    await takeReceived()
    expect(await page.inputValue('textarea')).toBe(`${text}7`)
  },
)

test('a chord works also when the keyboard of the user has no Latin letters, and leaves it so', async () => {
  await keyboardOf('ru')
  await page.fill('textarea', 'old')
  input.keyTap('a', ['control'])
  input.keyTap('z')
  await takeReceived()
  tapUsersKey(Z_KEY)
  await waitUntil('both', async () => (await page.inputValue('textarea')) === 'zя')
  await takeReceived()
  expect(await keyboardOf('-query')).toMatch(/layout: +ru$/)
})

test('a chord whose modifiers change the layout for the user changes none for the agent', async () => {
  await keyboardOf('us,ru', '-option', 'grp:ctrl_shift_toggle')
  onTestFinished(async () => void (await keyboardOf('-option', '')))
  input.keyTap('s', ['control', 'shift'])
  input.keyTap('tab', ['control', 'shift'])
  expect(await takeReceived()).toEqual(['ctrl+shift+S', 'ctrl+shift+Tab'])
  expect(await ask('xset', 'q')).toMatch(/Group 2: +off/)
})

test('a key that is held comes up again when the layout has changed meanwhile', async () => {
  await keyboardOf('us')
  input.keyToggle('z', 'down')
  await keyboardOf('de')
  input.keyToggle('z', 'up')
  expect(await takeReceived()).toEqual(['z'])
})

test('a key that the user holds as well stays down until they let go', async () => {
  await keyboardOf('us')
  for (const _ of ['the first time', 'and again']) {
    toggleUsersKey(CONTROL_KEY, 'down')
    input.keyToggle('control', 'down')
    input.keyToggle('control', 'up')
    tapUsersKey(Z_KEY)
    toggleUsersKey(CONTROL_KEY, 'up')
    tapUsersKey(Z_KEY)
    input.keyTap('z', ['control'])
    expect(await takeReceived()).toEqual(['ctrl+z', 'z', 'ctrl+z'])
  }
})

test.each([
  { aid: 'slow', why: 'is too short', taps: [Z_KEY], gives: [] },
  { aid: 'bounce', why: 'counts once', taps: [Z_KEY, Z_KEY], gives: ['Я'] },
  { aid: 'sticky', why: 'goes with the next', taps: [SHIFT_KEY, Z_KEY], gives: ['shift+я'] },
] as const)('$aid keys are for the user alone: a tap of theirs $why', async (row) => {
  await keyboardOf('us,ru')
  const { display } = getXDisplay()
  switchLayout(display, 1)
  input.keyTap('capslock')
  await takeReceived()
  switchTypingAid(row.aid)
  onTestFinished(async () => {
    input.keyTap('capslock')
    switchTypingAid()
    switchLayout(display, 0)
    await takeReceived()
  })
  input.keyTap('a', ['control'])
  input.keyToggle('control', 'down')
  input.keyToggle('control', 'up')
  input.keyTap('y')
  expect(await takeReceived()).toEqual(['ctrl+A', 'shift+y'])
  for (const key of row.taps) tapUsersKey(key)
  expect(await takeReceived()).toEqual(row.gives)
})

test('the user has their own layout again at once', async () => {
  await keyboardOf('ru,us')
  input.keyTap('z')
  expect(await ask('xset', 'q')).toMatch(/Group 2: +off/)
  expect(await takeReceived()).toEqual(['z'])
})

test.each([
  { why: 'as delivered', order: '1 2 3 4 5 6 7' },
  { why: 'left-handed, with the wheel the other way', order: '3 2 1 5 4 7 6' },
])('the right buttons arrive from a mouse that is set up $why', async ({ order }) => {
  await ask('xmodmap', '-e', `pointer = ${order} 8 9 10`)
  const place = await page.evaluate<{ x: number; y: number }>(
    '({ x: screenX + 300, y: screenY + 200 })',
  )
  input.moveMouse(place.x, place.y)
  await actUntil(
    'a double click',
    async () => input.mouseClick('left', true),
    () => page.evaluate<boolean>(`received.includes('dblclick0')`),
  )
  const doubleClick = 'mousedown0 mouseup0 mousedown0 mouseup0 dblclick0'
  expect((await takeReceived()).join(' ')).toContain(doubleClick)
  input.mouseToggle('down', 'middle')
  input.mouseToggle('up', 'middle')
  input.mouseClick('right', false)
  const expected = ['mousedown1', 'mouseup1', 'mousedown2', 'mouseup2']
  await waitUntil('the last click', () => page.evaluate<boolean>(`received.includes('mouseup2')`))
  // A double click that was sent again may still come before them.
  expect((await takeReceived()).slice(-expected.length)).toEqual(expected)
  input.scrollMouse(1, 0)
  input.scrollMouse(0, -1)
  await waitUntil('all steps', async () => (await page.evaluate<number>('received.length')) >= 2)
  expect(await takeReceived()).toEqual(['wheel-10', 'wheel01'])
})

test.each([
  () => input.keyTap('constructor'),
  () => input.keyTap('a', ['control', 'hyper space']),
  () => input.mouseClick('fourth' as 'left', false),
  () => input.moveMouse(1280, 5),
  () => input.dragMouse(5, -1),
])('what is not known fails, and leaves nothing pressed', async (post) => {
  expect(post).toThrow('unknown')
  expect(await takeReceived()).toEqual([])
})

test('input goes to the display that takes the place of a lost one', async () => {
  await desktop.restartDisplay()
  input.moveMouse(321, 123)
  expect(await ask('xdotool', 'getmouselocation')).toContain('x:321 y:123')
  expect(input.getScreenSize()).toEqual({ width: 1280, height: 800 })
})
