import { expect, onTestFinished, test } from 'vitest'
import { rememberingHands, USERS_TEXT } from '../../testing/fakeSystem/rememberingHands'
import { geometryFromAttachment } from '../screen/screenshotGeometry'
import type { InputAction } from './inputAction'
import { createInputController } from './inputController'

const enter: InputAction = { type: 'keyTap', key: 'enter' }

// What is posted, and where.

const mac = (...posted: string[]) => ({ platform: 'darwin', posted: ['trusted? false', ...posted] })
const windows = (...posted: string[]) => ({ platform: 'win32', posted })
const linux = (...posted: string[]) => ({ platform: 'linux', posted })

test.each<{ action: InputAction; platform: string; posted: string[] }>([
  { action: { type: 'click', double: true }, ...windows('mouseClick left true') },
  {
    action: { type: 'click', double: true },
    ...mac('mouseClick left false', 'mouseClick left true'),
  },
  {
    action: { type: 'click', button: 'right', modifiers: ['Ctrl', '⇧'] },
    ...windows(
      'keyToggle control down',
      'keyToggle shift down',
      'mouseClick right false',
      'keyToggle shift up',
      'keyToggle control up',
    ),
  },
  { action: { type: 'scroll', dx: 1, dy: 6 }, ...mac('scrollMouse -100 -600') },
  { action: { type: 'scroll', dx: 2, dy: 6 }, ...windows('scrollMouse -240 -720') },
  {
    action: { type: 'scroll', dx: 1, dy: -3 },
    ...linux('scrollMouse -1 1', 'scrollMouse 0 1', 'scrollMouse 0 1'),
  },
  { action: { type: 'keyTap', key: 'Return', modifiers: ['none'] }, ...linux('keyTap enter') },
  { action: { type: 'keyTap', key: 'Win', modifiers: ['Win'] }, ...linux('keyTap command') },
  {
    action: { type: 'keyTap', key: 'l', modifiers: ['ctrl', 'shift'] },
    ...windows('keyTap l control,shift'),
  },
  {
    action: { type: 'keyTap', key: 'l', modifiers: ['cmd', 'shift'] },
    ...mac(
      'keyToggle command down',
      'keyToggle shift down',
      'keyTap l command,shift',
      'keyToggle shift up',
      'keyToggle command up',
    ),
  },
  { action: { type: 'typeText', text: 'x' }, ...windows('keyTap v control') },
  {
    action: { type: 'typeText', text: 'x' },
    ...mac('keyToggle command down', 'keyTap v command', 'keyToggle command up'),
  },
  { action: { type: 'typeText', text: '' }, ...windows() },
  { action: { type: 'showDesktop' }, ...windows('keyTap d command') },
  { action: { type: 'moveMouse', x: -0.4, y: -70.5 }, ...windows('moveMouse 0 -70') },
  {
    action: {
      type: 'dragPath',
      path: [
        { x: 0, y: 0 },
        { x: 100, y: 0 },
        { x: 110, y: 0 },
      ],
    },
    ...mac(
      'moveMouse 0 0',
      'mouseToggle left down',
      'dragMouse 33 0',
      'dragMouse 67 0',
      'dragMouse 100 0',
      'dragMouse 110 0',
      'mouseToggle left up',
    ),
  },
  { action: { type: 'dragPath', path: [{ x: 5, y: 5 }] }, ...linux() },
])('$platform posts $action as $posted', async ({ action, platform, posted }) => {
  const hands = rememberingHands({ platform })
  expect(await hands.run(action)).toBeInstanceOf(Array)
  expect(hands.posted).toEqual(posted)

  const { controller, finish, ...others } = rememberingHands({ platform: 'freebsd' })
  await finish(controller.runActions([action], { platform, postActionWait: false }))
  expect(others.posted).toEqual(posted)
})

test('positions are pixels of the screenshot, on a display that moves the pointer its own way', async () => {
  const { controller, finish, posted } = rememberingHands({
    land: ({ x, y }) => ({ x: x + 10, y: y - 6 }),
  })
  const geometry = geometryFromAttachment({
    width: 1600,
    height: 1041,
    screenWidth: 1470,
    screenHeight: 956,
  })
  const calibration = { scaleX: 1, scaleY: 1, offsetX: 10, offsetY: -6 }
  const click: InputAction = { type: 'clickAt', x: 800, y: 520 }
  await finish(controller.runActions([click], { geometry, calibration }))
  expect(posted).toEqual(['moveMouse 725 484', 'mouseClick left false'])
})

test('a click lands where it was meant, also if a hand brushes the mouse right before it', async () => {
  const { clock, brush, run, announced } = rememberingHands()
  clock.setTimer(brush, 250)
  await run({ type: 'clickAt', x: 50, y: 60 })
  expect(announced.at(-1)).toBe('button 50 60')
})

test.each<{ action: InputAction; posted?: string[] }>([
  { action: { type: 'clickAt', x: 99, y: 0 }, posted: ['moveMouse 99 0', 'mouseClick left false'] },
  { action: { type: 'clickAt', x: 100, y: 0 } },
  { action: { type: 'moveMouse', x: 0, y: 80 } },
  {
    action: {
      type: 'dragPath',
      path: [
        { x: 0, y: 0 },
        { x: -1, y: 0 },
      ],
    },
  },
])('of a screenshot of 100 x 80, $action posts $posted', async ({ action, posted = [] }) => {
  const hands = rememberingHands()
  const geometry = geometryFromAttachment({ width: 100, height: 80 })
  const result = await hands.finish(hands.controller.runActions([action], { geometry }))
  expect(hands.posted).toEqual(posted)
  if (posted.length === 0) {
    expect(result).toMatchObject({
      message: `${action.type} names a place outside the screenshot.`,
    })
  }
})

test('every event is announced where it happens, and the log tells all but what was typed', async () => {
  const hands = rememberingHands()
  const log = await hands.run(
    { type: 'moveMouse', x: 50, y: 60 },
    { type: 'click', modifiers: ['Control'] },
    { type: 'scroll', dy: 1 },
    { type: 'keyTap', key: 'Enter' },
    { type: 'typeText', text: 'secret' },
    { type: 'wait', ms: 5 },
  )
  expect(hands.announced).toEqual([
    'move 50 60',
    ...['key', 'button 50 60', 'key'],
    ...['wheel 50 60', 'key', 'key'],
  ])
  expect(log).toEqual([
    'clickAt capture(50,60) → intendedBase (50,60) commandMouse (50,60)',
    'mouse: intended (50,60) command (50,60) landed (50,60) error 0.0 px',
    'clickAt click (left) + Control',
    'scroll dx=0 dy=1',
    'keyTap enter',
    'typeText (6 chars)',
    'wait 5ms',
  ])
})

// What is not done, and why.

const nowhere = { x: Number.NaN, y: 5 }
const noKey: InputAction = { type: 'keyTap', key: ' \t' }

test.each<{ actions: InputAction[]; message: string; failedIndex?: number; posted?: string[] }>([
  {
    actions: [enter, noKey, { type: 'typeText', text: 'x' }],
    message: 'keyTap requires a key.',
    failedIndex: 1,
    posted: ['keyTap enter'],
  },
  {
    actions: [enter, { type: 'keyTap', key: 'esc', modifiers: ['shift', 'ctrl', 'right_alt'] }],
    message: 'This chord is for the user alone, who stops you with it.',
    failedIndex: 1,
    posted: ['keyTap enter'],
  },
  {
    actions: [{ type: 'newTab' }, noKey],
    message: 'keyTap requires a key.',
    failedIndex: 1,
    posted: ['keyTap t control'],
  },
  {
    actions: [{ type: 'moveMouse', ...nowhere }, { type: 'click' }],
    message: 'clickAt requires x and y, in pixels of the screenshot.',
    failedIndex: 1,
  },
  {
    actions: [{ type: 'dragPath', path: [{ x: 1, y: 1 }, nowhere] }],
    message: 'dragPath requires x and y, in pixels of the screenshot.',
    failedIndex: 0,
  },
  {
    actions: [{ type: 'scroll', dy: Number.POSITIVE_INFINITY }],
    message: 'Positions and wheel steps of the mouse must be finite numbers.',
  },
  {
    actions: [enter, { type: 'aimClick', target: 'Send' }],
    message: 'Unknown action type: aimClick',
    failedIndex: 1,
    posted: ['keyTap enter'],
  },
  { actions: [enter, { type: 'launchApp', appName: '' }], message: 'launchApp requires appName.' },
])('$actions fail with "$message"', async ({ actions, posted = [], ...failure }) => {
  const hands = rememberingHands({ platform: 'win32' })
  expect(await hands.run(...actions)).toMatchObject(failure)
  expect(hands.posted).toEqual(posted)
})

test('without the permission of macOS the user is asked for it and nothing is posted', async () => {
  const { run, posted } = rememberingHands({ platform: 'darwin', isTrusted: false })
  const message = expect.stringContaining('Accessibility permission is required.')
  expect(await run(enter)).toMatchObject({ message })
  expect(posted).toEqual(['trusted? false', 'trusted? true'])
})

test('the program starts without the input library and says what is missing when it is needed', async () => {
  const { turn, clipboard } = rememberingHands()
  const controller = createInputController({
    turn,
    clipboard,
    windowList: { openWindows: async () => [], activeWindow: async () => undefined },
    isOwnProcess: () => false,
    cursor: () => {
      throw new Error('no display')
    },
    loadSyntheticInput: () => {
      throw new Error('libXtst.so.6 not found')
    },
  })
  expect([controller.getScreenSize(), controller.getMousePos()]).toEqual([null, null])
  await expect(controller.runActions([enter])).rejects.toMatchObject({
    message:
      "Input automation dependency missing. Install the app's dependencies, including the synthetic input library.",
    cause: { message: 'libXtst.so.6 not found' },
  })
  await expect(controller.moveMouse(1, 1)).rejects.toThrow('Synthetic input library unavailable')
})

test('a menu is closed only if the agent has pressed something since the user had the desktop', async () => {
  const { run, turn, controller, posted } = rememberingHands()
  await controller.closeMenu()
  await run({ type: 'click' })
  turn.interrupt()
  turn.resumeNow()
  await run({ type: 'moveMouse', x: 5, y: 5 })
  await controller.closeMenu()
  expect(posted).not.toContain('keyTap escape')
  turn.noteLook()
  await run({ type: 'click' })
  turn.disarm()
  await controller.closeMenu()
  expect(posted.at(-1)).toBe('keyTap escape')
})

// How long it takes, and who ends it.

test('a pause after a move comes before the click', async () => {
  const { run, clock, posted } = rememberingHands()
  const log: string[] = []
  clock.setTimer(() => log.push(...posted), 2000)
  await run({ type: 'moveMouse', x: 5, y: 5, afterMs: 3000 }, { type: 'click' })
  expect(log).toEqual(['moveMouse 5 5'])
  expect(posted).toEqual(['moveMouse 5 5', 'mouseClick left false'])
})

test('a batch ends in a pause, which a Stop cuts short and blames on its last action', async () => {
  const { clock, turn, controller, finish, run, posted } = rememberingHands()
  await finish(controller.runActions([enter]))
  expect(clock.now()).toBeGreaterThanOrEqual(1200)

  const start = clock.now()
  clock.setTimer(turn.stop, 100)
  const failure = { aborted: 'stopped', message: 'Stopped' }
  const stopped = await finish(controller.runActions([{ type: 'wait', ms: 10 }, enter]))
  expect(stopped).toMatchObject({ ...failure, failedIndex: 1 })
  expect(clock.now() - start).toBeLessThan(120)

  expect(await run({ type: 'click' })).toMatchObject({ ...failure, failedIndex: 0 })
  expect(await finish(controller.moveMouse(1, 1))).toMatchObject(failure)
  expect(await run()).toEqual([])
  expect(posted).toEqual(['keyTap enter', 'keyTap enter'])
})

test('what was done before a Stop counts as done, though the pause after it is cut short', async () => {
  const { clock, turn, run } = rememberingHands()
  clock.setTimer(turn.stop, 100)
  expect(await run({ ...enter, afterMs: 500 }, enter)).toMatchObject({ failedIndex: 1 })
})

test('what the agent has begun does not go on in a later turn of its own', async () => {
  const { controller, turn, finish, posted } = rememberingHands()
  const running = controller.runActions([{ type: 'click' }, enter], { postActionWait: false })
  turn.interrupt()
  turn.resumeNow()
  expect(await finish(running)).toMatchObject({ aborted: 'human' })
  expect(posted).not.toContain('keyTap enter')
})

test.each<{ during: 'look' | 'pause'; action: InputAction; posted?: string[] }>([
  { during: 'look', action: { type: 'click' } },
  { during: 'look', action: enter },
  { during: 'look', action: { type: 'moveMouse', x: 5, y: 5 } },
  { during: 'pause', action: { type: 'scroll', dy: -3 }, posted: ['scrollMouse 0 1'] },
])(
  'a busy program hears of a takeover during a $during before it goes on to $action.type',
  async ({ during, action, posted = [] }) => {
    const { port1: hook, port2: main } = new MessageChannel()
    onTestFinished(() => hook.close())
    const takeOver = () => hook.postMessage('moved')
    const hands = rememberingHands({ onLook: during === 'look' ? takeOver : undefined })
    const { turn, run } = hands
    main.onmessage = () => turn.interrupt()
    const { wait } = turn
    if (during === 'pause') turn.wait = (ms) => wait(ms).then(takeOver)
    expect(await run(action)).toMatchObject({ aborted: 'human' })
    expect(hands.posted).toEqual(posted)
  },
)

/** Holds, drags and types, so that there is something to leave behind at any moment. */
const LONG_BATCH: InputAction[] = [
  { type: 'clickAt', x: 40, y: 40, modifiers: ['control', 'shift'] },
  {
    type: 'dragPath',
    path: [
      { x: 40, y: 40 },
      { x: 200, y: 40 },
    ],
    modifiers: ['alt'],
  },
  { type: 'typeText', text: 'one' },
  { type: 'typeText', text: 'two' },
  { type: 'keyTap', key: 'a', modifiers: ['command', 'shift'] },
]

test.each([
  { lasts: 'for long' },
  // What a slow program has held up until then was meant for the screen from before.
  { lasts: 'for an instant', isOver: true },
])('the hands are off at whatever moment the user takes over $lasts', async ({ isOver }) => {
  const whole = rememberingHands({ platform: 'darwin' })
  await whole.run(...LONG_BATCH)
  const takesMs = whole.clock.now()
  expect(takesMs).toBeGreaterThan(1000)

  for (let moment = 0; moment < takesMs; moment += 5) {
    const hands = rememberingHands({ platform: 'darwin' })
    let before = 0
    hands.turn.noteLook()
    hands.clock.setTimer(() => {
      hands.turn.interrupt()
      if (isOver) hands.turn.resumeNow()
      before = hands.posted.length
    }, moment)
    const failure = await hands.run(...LONG_BATCH)
    const after = hands.posted.slice(before)
    expect(after.filter((event) => !event.endsWith(' up'))).toEqual([])
    expect([...hands.held]).toEqual([])
    expect(failure).toMatchObject({ aborted: 'human', message: 'Interrupted by the user' })
    await hands.finish(hands.controller.restoreClipboard())
    expect(hands.clipboard.text).toBe(USERS_TEXT)
  }
})

test('nothing stays pressed or borrowed, whichever call of the input library fails', async () => {
  const whole = rememberingHands({ platform: 'darwin' })
  await whole.run(...LONG_BATCH)

  for (const [call, event] of whole.posted.entries()) {
    if (event.startsWith('trusted') || event.endsWith(' up')) continue
    const hands = rememberingHands({ platform: 'darwin' })
    hands.failAtCall(call)
    const message = `${event.split(' ')[0]} failed`
    expect(await hands.run(...LONG_BATCH)).toMatchObject({ message })
    expect([...hands.held]).toEqual([])
    // Other calls fail while an earlier paste may not have been read yet.
    if (event !== 'keyTap v command') await hands.finish(hands.controller.restoreClipboard())
    expect(hands.clipboard.text).toBe(USERS_TEXT)
  }
})
