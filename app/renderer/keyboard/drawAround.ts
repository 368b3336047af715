import { giveKeyboard, passKeyboardOn } from './guardPresses'
import { CONTROLS, GONE_MS, isFree } from './whoHasIt'

/**
 * Draws a place anew, and leaves the keyboard with the control that has it, although a row that moves lets go of it.
 * Where a row may be made anew in another part of its list, "data-row" says which one it is.
 */
export const keepKeyboard = (place: Element, draw: () => void) => {
  const held = document.activeElement
  draw()
  if (!(held instanceof HTMLElement) || document.activeElement === held) return
  const now = held.isConnected ? held : findAgain(place, held)
  if (now) giveKeyboard(now)
}
const findAgain = (place: Element, held: HTMLElement) => {
  const row = held.closest<HTMLElement>('[data-row]')
  const rows = [...place.querySelectorAll<HTMLElement>('[data-row]')]
  const drawn = row && rows.find(({ dataset }) => dataset.row === row.dataset.row)
  return drawn && controlsIn(drawn)[controlsIn(row).indexOf(held)]
}

/** Draws a place anew. Where the control that had the keyboard is gone, the one that now stands there gets it. */
export const drawAround = (place: Element, draw: () => void) => {
  const at = place.contains(document.activeElement)
    ? controlsIn(place).indexOf(document.activeElement as HTMLElement)
    : -1
  keepKeyboard(place, draw)
  if (at < 0 || !isFree()) return
  setTimeout(() => {
    const controls = controlsIn(place)
    const now = controls[Math.min(at, controls.length - 1)]
    if (now && isFree()) passKeyboardOn(now)
  }, GONE_MS)
}
const controlsIn = (place: Element) => [...place.querySelectorAll<HTMLElement>(CONTROLS)]
