import { readOutput } from '../commands'
import type { PowerMonitor } from '../powerMonitor'
import { isLockerInFront } from './screenLocker'
import { readIdleTime } from './xlib/idleTime'

const ANSWER_TIMEOUT_MS = 1000
const LOOK_MS = 10_000
/** More than a clock is ever put right by between two looks. */
const DRIFT_MS = 2000

const getSystemIdleTime = () => {
  const idleMs = process.env.WAYLAND_DISPLAY ? readMutterIdleTime() : null
  return Math.floor(Math.min(idleMs ?? Number.POSITIVE_INFINITY, readIdleTime()) / 1000)
}

export const powerMonitor: PowerMonitor = {
  getSystemIdleTime,
  getSystemIdleState: (idleThresholdSeconds) => {
    if (isLocked()) return 'locked'
    return getSystemIdleTime() < idleThresholdSeconds ? 'active' : 'idle'
  },
  /** Tells of a sleep, but also when the clock was set. */
  on: (_event, listener) => {
    // The first clock goes on while the computer sleeps, the second does not.
    const readDrift = () => Date.now() - performance.now()
    let drift = readDrift()
    setInterval(() => {
      const last = drift
      drift = readDrift()
      if (Math.abs(drift - last) > DRIFT_MS) listener()
    }, LOOK_MS).unref()
  },
}

/** GNOME and KDE tell the keeper of sessions when they lock the screen, and the lockers of others can be seen. */
const isLocked = () => isLockerInFront() || isSessionLocked()

const isSessionLocked = () =>
  ask(
    '--system',
    '--dest=org.freedesktop.login1',
    '/org/freedesktop/login1/session/auto',
    'org.freedesktop.DBus.Properties.Get',
    'string:org.freedesktop.login1.Session',
    'string:LockedHint',
  ).includes('true')

/** Asks GNOME, in whose Wayland session X hears only of what is done in its own windows. Null elsewhere. */
const readMutterIdleTime = () => {
  const answer = ask(
    '--session',
    '--dest=org.gnome.Mutter.IdleMonitor',
    '/org/gnome/Mutter/IdleMonitor/Core',
    'org.gnome.Mutter.IdleMonitor.GetIdletime',
  )
  const [, idleMs] = /uint64 (\d+)/.exec(answer) ?? []
  return idleMs ? Number(idleMs) : null
}

/** Empty when nobody answers. */
const ask = (...call: string[]) => {
  const args = ['--print-reply=literal', `--reply-timeout=${ANSWER_TIMEOUT_MS}`, ...call]
  return readOutput('dbus-send', args, 2 * ANSWER_TIMEOUT_MS)
}
