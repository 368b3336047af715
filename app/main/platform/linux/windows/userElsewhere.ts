import { setTimeout as sleep } from 'node:timers/promises'
import { isAnyKeyDown } from '../xlib/heldInput'
import { readKeyboardIdleTime } from '../xlib/idleTime'
import { isBehindAnother } from '../xlib/windowList'

/** A key that has asked for the window is let go by then, which is no typing. */
const LET_GO_MS = 300
/** The display counts whole milliseconds. */
const COUNTED_MS = 1
/** Whoever has pressed no key for so long is between two sentences. */
const PAUSE_MS = 1000
const POLL_MS = 100

/**
 * To be called when a new window is asked for. The answer tells whether the user is at work elsewhere: they have typed
 * since, and another window is in front than these.
 */
export const watchForTyping = () => {
  const isAsking = onDisplay(isAnyKeyDown)
  const start = performance.now() + (isAsking ? LET_GO_MS : 0)
  return (...windows: number[]) =>
    onDisplay(
      () =>
        readKeyboardIdleTime() + COUNTED_MS < performance.now() - start && isBehindAnother(windows),
    )
}

/** Settles as soon as nobody is typing into another window than these. */
export const whenNobodyTypesElsewhere = async (getWindows: () => number[]) => {
  while (isTypedElsewhere(getWindows())) await sleep(POLL_MS)
}
const isTypedElsewhere = (windows: number[]) =>
  onDisplay(() => readKeyboardIdleTime() < PAUSE_MS && isBehindAnother(windows))

/** Once the display has gone, nobody types anywhere. Its windows come back with the next one. */
const onDisplay = (isSo: () => boolean) => {
  try {
    return isSo()
  } catch {
    return false
  }
}
