import { type ChildProcess, spawn } from 'node:child_process'
import { afterAll, expect, test, vi } from 'vitest'
import { createOtherWindows } from '../../../testing/desktop/otherWindows'
import { startVirtualDesktop } from '../../../testing/desktop/startVirtualDesktop'
import { waitUntil } from '../../../testing/waitUntil'
import { powerMonitor } from './powerMonitor'

const desktop = await startVirtualDesktop()
const services: ChildProcess[] = []
afterAll(() => {
  for (const service of services) service.kill()
  desktop.end()
})
// Both buses are this one.
const { DBUS_SESSION_BUS_ADDRESS } = desktop.env
Object.assign(process.env, desktop.env, { DBUS_SYSTEM_BUS_ADDRESS: DBUS_SESSION_BUS_ADDRESS })

/** Debian's python3-dbusmock plays a service that has one object. */
const startService = async (name: string, path: string, type = name) => {
  const args = ['-m', 'dbusmock', '--session', name, path, type]
  services.push(spawn('/usr/bin/python3', args, { env: process.env, stdio: 'ignore' }))
  const tell = (method: string, ...given: string[]) =>
    desktop.ask('dbus-send', '--print-reply', `--dest=${name}`, path, method, ...given)
  await waitUntil(name, () => tell('org.freedesktop.DBus.Peer.Ping'))
  return tell
}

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
  const tell = await startService(service, '/org/gnome/Mutter/IdleMonitor/Core')
  const method = ['GetIdletime', '', 't', 'ret = 300'].map((text) => `string:${text}`)
  await tell('org.freedesktop.DBus.Mock.AddMethod', `string:${service}`, ...method)
  expect(powerMonitor.getSystemIdleTime()).toBe(0)
})

test('a screen that is locked, or shows the greeter, is known from its session', async () => {
  const type = 'org.freedesktop.login1.Session'
  const path = '/org/freedesktop/login1/session/auto'
  const tell = await startService('org.freedesktop.login1', path, type)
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
])(
  'a screen is locked where a program covers it like $like and has the keyboard',
  async ({ width, height }) => {
    const { open, openWithKeyboard, countKeys, close } = await createOtherWindows(desktop)
    const isLocked = () => powerMonitor.getSystemIdleState(60) === 'locked'
    const film = await open({ title: 'film' })
    await desktop.ask('wmctrl', '-r', 'film', '-b', 'add,fullscreen')
    const menu = await openWithKeyboard(200, 300)
    expect(isLocked()).toBe(false)
    close(menu)
    const locker = await openWithKeyboard(width, height)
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

test('a clock that was ahead of the timers tells of a sleep', () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'Date', 'performance'] })
  const wakes: number[] = []
  powerMonitor.on('resume', () => wakes.push(Date.now()))
  vi.advanceTimersByTime(60_000)
  expect(wakes).toEqual([])
  const wake = Date.now() + 3_600_000
  vi.setSystemTime(wake)
  vi.advanceTimersByTime(60_000)
  expect(wakes).toEqual([wake + 10_000])
  vi.useRealTimers()
})
