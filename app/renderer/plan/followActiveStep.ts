/** What stays free under the step, as in the list's own padding. */
const LIST_BOTTOM_PAD = 12

/** Scrolls a list of steps so that the newest line of what happens now is in view. */
export const followActiveStep = (list: Element) => {
  const active = list.querySelector('.active') ?? list.lastElementChild
  if (!active) return
  const below = active.getBoundingClientRect().bottom - list.getBoundingClientRect().bottom
  list.scrollTop += below + LIST_BOTTOM_PAD
}
