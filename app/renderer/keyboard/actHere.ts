import { giveKeyboard, passKeyboardOn } from './guardPresses'
import { isFree } from './whoHasIt'

/** Does what a control is for. Where that locks it or takes it away, the keyboard stays as near as can be. */
export const actHere = async (event: Event, act: () => Promise<unknown>) => {
  const submitter = event instanceof SubmitEvent ? event.submitter : null
  const control = (submitter ?? event.currentTarget) as HTMLElement
  const around: Surroundings[] = []
  for (let part: Element = control; part.parentElement; part = part.parentElement) {
    const place = part.parentElement
    around.push({ place, at: [...place.children].indexOf(part) })
  }
  await act()
  if (!isFree()) return
  if (control.isConnected) return giveKeyboard(control)
  const [nearest] = around.filter(({ place }) => place.isConnected).flatMap(controlsNear)
  if (nearest) passKeyboardOn(nearest)
}

/** What a control lies in, and where in it. */
type Surroundings = { place: Element; at: number }

/** The controls of the entry that has taken the place of the one that is gone, and then all others. */
const controlsNear = ({ place, at }: Surroundings) => {
  const entry = place.children[Math.min(at, place.children.length - 1)]
  return [...(entry ? usableIn(entry) : []), ...usableIn(place)]
}
const usableIn = (place: Element) => {
  const controls = [...place.querySelectorAll<HTMLElement>('button:enabled, input:enabled')]
  return controls.filter((control) => control.checkVisibility())
}
