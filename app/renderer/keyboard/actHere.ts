import { isFree } from './whoHasIt'

/** Does what a control is for. Where that locks it or takes it away, the keyboard stays as near as can be. */
export const actHere = async (event: Event, act: () => Promise<unknown>) => {
  const submitter = event instanceof SubmitEvent ? event.submitter : null
  const control = (submitter ?? event.currentTarget) as HTMLElement
  const around: Element[] = []
  for (let place = control.parentElement; place; place = place.parentElement) around.push(place)
  await act()
  if (!isFree()) return
  const nearest = control.isConnected ? control : firstControlIn(around)
  nearest?.focus({ preventScroll: true })
}

const firstControlIn = (places: Element[]) => {
  for (const place of places.filter(({ isConnected }) => isConnected)) {
    const controls = [...place.querySelectorAll<HTMLElement>('button:enabled, input:enabled')]
    const shown = controls.find((control) => control.checkVisibility())
    if (shown) return shown
  }
}
