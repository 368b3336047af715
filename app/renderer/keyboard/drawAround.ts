import { giveKeyboard } from './guardPresses'
import { GONE_MS, isFree } from './whoHasIt'

const CONTROLS = 'button, input, select, textarea, summary'

/** Draws a place anew. Where the control that had the keyboard is gone, the one that now stands there gets it. */
export const drawAround = (place: Element, draw: () => void) => {
  const at = place.contains(document.activeElement)
    ? controlsIn(place).indexOf(document.activeElement as HTMLElement)
    : -1
  draw()
  if (at < 0 || !isFree()) return
  setTimeout(() => {
    const controls = controlsIn(place)
    const now = controls[Math.min(at, controls.length - 1)]
    if (now && isFree()) giveKeyboard(now)
  }, GONE_MS)
}
const controlsIn = (place: Element) => [...place.querySelectorAll<HTMLElement>(CONTROLS)]
