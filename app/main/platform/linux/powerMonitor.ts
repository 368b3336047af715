import { orNull } from '../../../shared/orNull'
import type { PowerMonitor } from '../powerMonitor'
import { askBus } from './askBus'
import { isLockerInFront } from './screenLocker'
import { readIdleTime } from './xlib/idleTime'
import { loadSyntheticInput } from './xlib/syntheticInput'

/** Soon enough for a run, which would go on with what it saw before the sleep. */
const LOOK_MS = 2000
/** More than a clock is ever put right by between two looks. */
const DRIFT_MS = 2000

const getSystemIdleTime = () => {
  const idleMs = process.env.WAYLAND_DISPLAY ? readMutterIdleTime() : null
  // Between two displays, the user counts as at work, so that what waits until they rest waits on.
  const ofDisplayMs = orNull(readIdleTime) ?? 0
  return Math.floor(Math.min(idleMs ?? Number.POSITIVE_INFINITY, ofDisplayMs) / 1000)
}

export const powerMonitor: PowerMonitor = {
  getSystemIdleTime,
  getSystemIdleState: (idleThresholdSeconds) => {
    if (isLocked()) return 'locked'
    return getSystemIdleTime() < idleThresholdSeconds ? 'active' : 'idle'
  },
  endScreenSaver: () => loadSyntheticInput().keyTap('shift'),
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

/** GNOME and KDE tell the login manager when they lock the screen, and the lockers of other desktops can be seen. */
const isLocked = () => orNull(isLockerInFront) || isSessionAway()

/** Some lock by showing the greeter, as another user's sign-in does: then this session has no screen. */
const isSessionAway = () => {
  const answer = askBus(
    {
      bus: 'system',
      service: 'org.freedesktop.login1',
      path: '/org/freedesktop/login1/session/auto',
      method: 'org.freedesktop.DBus.Properties.GetAll',
    },
    "('org.freedesktop.login1.Session',)",
  )
  return /'LockedHint': <true>|'Active': <false>/.test(answer)
}

/** Asks GNOME, in whose Wayland session X hears only of what is done in its own windows. Null elsewhere. */
const readMutterIdleTime = () => {
  const answer = askBus({
    bus: 'session',
    service: 'org.gnome.Mutter.IdleMonitor',
    path: '/org/gnome/Mutter/IdleMonitor/Core',
    method: 'org.gnome.Mutter.IdleMonitor.GetIdletime',
  })
  const [, idleMs] = /uint64 (\d+)/.exec(answer) ?? []
  return idleMs ? Number(idleMs) : null
}
