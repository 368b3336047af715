/** The list's own padding, which stays free under the step. */
const LIST_BOTTOM_PAD = 12

/** Keeps the newest line of the active step in view, unless the user reads further up. */
export const createFollowActiveStep = () => {
  let list: Element | null = null
  let followedTo = 0

  return (steps: Element | null) => {
    if (steps !== list) followedTo = 0
    list = steps
    const active = list?.querySelector('.active') ?? list?.lastElementChild
    if (!list || !active) return
    const lowest = list.scrollHeight - list.clientHeight
    const isReading = list.scrollTop < Math.min(followedTo, lowest) - 1
    if (isReading) return
    const below = active.getBoundingClientRect().bottom - list.getBoundingClientRect().bottom
    list.scrollTop += below + LIST_BOTTOM_PAD
    followedTo = list.scrollTop
  }
}
