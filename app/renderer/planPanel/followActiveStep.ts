/** What stays free under the step, as in the list's own padding. */
const LIST_BOTTOM_PAD = 12

/** Keeps the newest line of what happens now in view, unless the user reads further up. */
export const createFollowing = () => {
  let list: Element | null = null
  let followedTo = 0

  return (shown: Element | null) => {
    if (shown !== list) followedTo = 0
    list = shown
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
