import { afterAll, expect, test, vi } from 'vitest'
import { createOtherWindows } from '../../../testing/desktop/otherWindows'
import { startBusService } from '../../../testing/desktop/startBusService'
import { startVirtualDesktop } from '../../../testing/desktop/startVirtualDesktop'
import { waitUntil } from '../../../testing/waitUntil'
import { powerMonitor } from './powerMonitor'

const desktop = await startVirtualDesktop()
afterAll(desktop.end)
// Both buses are this one.
const { DBUS_SESSION_BUS_ADDRESS } = desktop.env
Object.assign(process.env, desktop.env, { DBUS_SYSTEM_BUS_ADDRESS: DBUS_SESSION_BUS_ADDRESS })

test('the user is idle since the last use of mouse or keyboard', async () => {
  await waitUntil('some time has passed', () => powerMonitor.getSystemIdleTime() >= 2)
  expect(powerMonitor.getSystemIdleState(2)).toBe('idle')
  await waitUntil('a key counts', async () => {
    await desktop.press('a')
    return powerMonitor.getSystemIdleTime() < 2
  })
  expect(powerMonitor.getSystemIdleState(60)).toBe('active')
})

test('while there is no display, nobody rests', async () => {
  const seen: unknown[] = []
  await desktop.restartDisplay(() => {
    seen.push(powerMonitor.getSystemIdleTime(), powerMonitor.getSystemIdleState(60))
  })
  expect(seen).toEqual([0, 'active'])
})

test('what is typed into a Wayland window counts too', async () => {
  await waitUntil('some time has passed', () => powerMonitor.getSystemIdleTime() >= 1)
  const service = 'org.gnome.Mutter.IdleMonitor'
  const { addMethod } = await startBusService(
    desktop,
    service,
    '/org/gnome/Mutter/IdleMonitor/Core',
  )
  await addMethod(service, 'GetIdletime', '', 't', 'ret = 300')
  expect(powerMonitor.getSystemIdleTime()).toBe(0)
})

test('a screen that is locked, or shows the greeter, is known from its session', async () => {
  const type = 'org.freedesktop.login1.Session'
  const path = '/org/freedesktop/login1/session/auto'
  const { tell } = await startBusService(desktop, 'org.freedesktop.login1', path, type)
  for (const [name, atFirst] of [
    ['LockedHint', false],
    ['Active', true],
  ] as const) {
    const property = [`string:${type}`, `string:${name}`]
    const set = (value: boolean) =>
      tell('org.freedesktop.DBus.Properties.Set', ...property, `variant:boolean:${value}`)
    const add = 'org.freedesktop.DBus.Mock.AddProperty'
    await tell(add, ...property, `variant:boolean:${atFirst}`)
    expect(powerMonitor.getSystemIdleState(60), name).not.toBe('locked')
    await set(!atFirst)
    expect(powerMonitor.getSystemIdleState(60), name).toBe('locked')
    await set(atFirst)
  }
})

test.each([
  { like: 'most', width: 1280, height: 800 },
  { like: 'xsecurelock', width: 1278, height: 798 },
  { like: 'xtrlock', width: 1, height: 1, isGlass: true },
])(
  'a screen is locked where a program has the keyboard and a window like that of $like',
  async ({ width, height, isGlass }) => {
    const { open, openWithKeyboard, countKeys, close } = await createOtherWindows(desktop)
    const isLocked = () => powerMonitor.getSystemIdleState(60) === 'locked'
    const film = await open({ title: 'film' })
    await desktop.ask('wmctrl', '-r', 'film', '-b', 'add,fullscreen')
    const menu = await openWithKeyboard(200, 300)
    expect(isLocked()).toBe(false)
    close(menu)
    const locker = await openWithKeyboard(width, height, { isGlass })
    expect(isLocked()).toBe(true)
    // A screen saver that asks for no password would end now.
    const countReceived = countKeys(locker)
    powerMonitor.endScreenSaver?.()
    await waitUntil('it hears a key', () => countReceived() > 0)
    close(locker)
    await waitUntil('the screen is open', () => !isLocked())
    close(film)
  },
)

test('a screen is not locked while its window manager shows which window comes next', async () => {
  const { openWithKeyboard, close } = await createOtherWindows(desktop)
  const frame = await openWithKeyboard(1280, 800)
  const property = '_NET_SUPPORTING_WM_CHECK'
  await desktop.ask('xprop', '-root', '-f', property, '32x', '-set', property, `${frame}`)
  expect(powerMonitor.getSystemIdleState(60)).not.toBe('locked')
  close(frame)
})

test('a clock that was ahead of the timers tells of a sleep', () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'Date', 'performance'] })
  const wakes: number[] = []
  powerMonitor.on('resume', () => wakes.push(Date.now()))
  vi.advanceTimersByTime(60_000)
  expect(wakes).toEqual([])
  const wake = Date.now() + 3_600_000
  vi.setSystemTime(wake)
  vi.advanceTimersByTime(60_000)
  expect(wakes).toEqual([wake + 2000])
  vi.useRealTimers()
})
