import { isFree } from './whoHasIt'

const CONTROLS = 'button, input, select, textarea, summary'

/** Draws a place anew around the keyboard: when the button that had it is gone, what stands there now has it. */
export const drawAround = (place: Element, draw: () => void) => {
  const { activeElement } = document
  const hadKeyboard = place.contains(activeElement)
  const at = hadKeyboard ? controlsIn(place).indexOf(activeElement as HTMLElement) : -1
  draw()
  if (at < 0 || !isFree()) return
  const controls = controlsIn(place)
  controls[Math.min(at, controls.length - 1)]?.focus({ preventScroll: true })
}
const controlsIn = (place: Element) => [...place.querySelectorAll<HTMLElement>(CONTROLS)]
