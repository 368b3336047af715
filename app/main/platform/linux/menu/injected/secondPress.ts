import { MOMENT_MS } from '../../../../../shared/moment'

const CLOSING_KEYS = ['Enter', ' ', 'Escape']
/** When a key closed the menu, or a box over the page. Pressed twice, it would answer a card that waits below. */
let closedAt = Number.NEGATIVE_INFINITY

export const ignoreSecondPress = () => {
  closedAt = performance.now()
}

/** To be asked about each key that is pressed. */
export const isSecondPress = ({ key, timeStamp }: KeyboardEvent) => {
  // After any other key the user is writing, and means the blank that follows.
  if (!CLOSING_KEYS.includes(key)) closedAt = Number.NEGATIVE_INFINITY
  return timeStamp - closedAt < MOMENT_MS
}

/** When a line of the menu was chosen. Clicked twice, it would also press what lies below it. */
let chosenAt = Number.NEGATIVE_INFINITY

export const ignoreSecondClick = () => {
  chosenAt = performance.now()
}

/** To be asked about each click. */
export const isSecondClick = ({ timeStamp }: MouseEvent) => timeStamp - chosenAt < MOMENT_MS
