/**
 * Controls that do something when they are pressed, and do not only open or close what belongs to them. The Stop above
 * all windows always counts: whoever hits it by mistake can go on.
 */
const PRESSABLE =
  'button:not([aria-expanded], #overlayStopBtn), select, label:has(.check, .switch), .check, .switch'

/** What stands where, and what it is for. */
export type Place = { box: DOMRect; name: string }

type Change = 'come' | 'moved'

/** What a press is for. That of a switch's label is for the switch. */
export const pressableAt = ({ target }: Event) => {
  const control = target instanceof Element ? target.closest(PRESSABLE) : null
  return control instanceof HTMLLabelElement ? control.control : control
}

/** Only what is in the uppermost dialog can be pressed, and nothing in a window that is not shown. */
export const findPlaces = () => {
  const top = [...document.querySelectorAll('dialog:modal')].at(-1) ?? document.body
  const controls = document.hidden ? [] : pressablesIn(top)
  const shown = controls.filter((one) => one.checkVisibility({ contentVisibilityAuto: true }))
  const placeOf = (control: Element): Place => ({
    box: control.getBoundingClientRect(),
    name: nameOf(control),
  })
  return new Map(shown.map((control) => [control, placeOf(control)]))
}

const pressablesIn = (place: Element): Element[] =>
  partsInView(place).flatMap((part) => {
    const inside = part.querySelector(PRESSABLE) ? pressablesIn(part) : []
    return part.matches(PRESSABLE) ? [part, ...inside] : inside
  })

const LONG_LIST = 100
/** A list may have thousands of rows, one below the other. Only those that can be seen are looked at. */
const partsInView = (place: Element) => {
  const parts = [...place.children]
  if (parts.length < LONG_LIST) return parts
  const countUntil = (isThere: (box: DOMRect) => boolean) => {
    let [from, to] = [0, parts.length]
    while (from < to) {
      const middle = Math.floor((from + to) / 2)
      const box = parts[middle]?.getBoundingClientRect()
      if (box && isThere(box)) to = middle
      else from = middle + 1
    }
    return from
  }
  return parts.slice(
    countUntil(({ bottom }) => bottom > 0),
    countUntil(({ top }) => top > innerHeight),
  )
}

/** What a control is for. Numbers in its text may change, and so may what a switch says of its state. */
export const nameOf = (control: Element) => {
  if (control.matches('[aria-pressed], select')) return ''
  return (control.ariaLabel ?? control.textContent ?? '').replace(/\d+/g, '')
}

/** What has become of a control since it was last looked at. */
export const changeOf = (before: Place | undefined, { box, name }: Place): Change | null => {
  if (before?.name !== name) return 'come'
  // What has moved by less than half of itself is still under the same hand.
  const [x, y] = [box.x + box.width / 2, box.y + box.height / 2]
  const { left, right, top, bottom } = before.box
  return x >= left && x <= right && y >= top && y <= bottom ? null : 'moved'
}
