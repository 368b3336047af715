import { setTimeout as sleep } from 'node:timers/promises'
import { orNull } from '../../../../shared/orNull'
import { listKeysDown } from '../xlib/heldInput'
import { readKeyboardIdleTime } from '../xlib/idleTime'
import { isBehindAnother } from '../xlib/windowList'

/** The display counts whole milliseconds. */
const COUNTED_MS = 1
/** Whoever has pressed no key for so long is between two sentences. */
const PAUSE_MS = 1000
const POLL_MS = 100
const LET_GO_POLL_MS = 20
/** Whoever presses a key for longer than that holds it on purpose. */
const LONGEST_PRESS_MS = 1000

/**
 * To be called when a new window is asked for. The answer tells whether the user is at work elsewhere: they have typed
 * since, and the window in front is none of these.
 */
export const watchForTyping = () => {
  // The keys that have asked for the window. Letting go of them is no typing, however late that is.
  let asking = keysDown()
  let start = performance.now()
  const look = () => {
    if (asking.length === 0) return
    const down = keysDown()
    // Who presses another key meanwhile is typing, such as in capitals.
    const isTyping = down.some((key) => !asking.includes(key))
    asking = isTyping ? [] : down
    if (!isTyping) start = performance.now()
  }
  const follow = async () => {
    for (; asking.length > 0; look()) await sleep(LET_GO_POLL_MS, null, { ref: false })
  }
  void follow()
  return (...windows: number[]) => {
    look()
    // Read before the display is asked: on a busy computer its answer comes late.
    const sinceStart = performance.now() - start
    return isSeen(
      () => readKeyboardIdleTime() + COUNTED_MS < sinceStart && isBehindAnother(windows),
    )
  }
}
const keysDown = () => orNull(listKeysDown) ?? []

/**
 * To be awaited before a window goes out of sight. The key that has led to this may still be held, and would repeat into
 * the window below.
 */
export const whenKeysUp = async () => {
  const end = performance.now() + LONGEST_PRESS_MS
  while (keysDown().length > 0 && performance.now() < end) await sleep(LET_GO_POLL_MS)
}

/** Settles as soon as nobody is typing into another window than these. */
export const whenNobodyTypesElsewhere = async (getWindows: () => number[]) => {
  while (isTypedElsewhere(getWindows())) await sleep(POLL_MS)
}
const isTypedElsewhere = (windows: number[]) =>
  isSeen(() => readKeyboardIdleTime() < PAUSE_MS && isBehindAnother(windows))

/** Once the display has gone, nobody types anywhere. Its windows come back with the next one. */
const isSeen = (look: () => boolean) => orNull(look) ?? false
