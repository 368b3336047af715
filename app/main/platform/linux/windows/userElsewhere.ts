import { isAnyKeyDown } from '../xlib/heldInput'
import { readKeyboardIdleTime } from '../xlib/idleTime'
import { isBehindAnother } from '../xlib/windowList'

/** A key that has asked for the window is let go by then, which is no typing. */
const LET_GO_MS = 300
/** The display counts whole milliseconds. */
const COUNTED_MS = 1

/**
 * To be called when a new window is asked for. The answer tells whether the user is at work elsewhere: they have typed
 * since, and another window is in front than these.
 */
export const watchForTyping = () => {
  const isAsking = isAnyKeyDown()
  const start = performance.now() + (isAsking ? LET_GO_MS : 0)
  return (...windows: number[]) =>
    readKeyboardIdleTime() + COUNTED_MS < performance.now() - start && isBehindAnother(windows)
}
