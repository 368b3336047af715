/**
 * Lets a page open dialogs only while its window is in front: Chromium would bring the window there, under the hands of
 * somebody who writes in another one. Until then, questions are answered with a no, as in a hidden tab, and the rest
 * waits.
 */
export const keepDialogsInFront = () => {
  const { alert, confirm, prompt, print } = window
  const page = wholePage()
  const isInFront = () => page.document.hasFocus()
  const onceInFront = (act: () => void) => {
    if (isInFront()) act()
    else page.addEventListener('focus', act, { once: true })
  }
  window.alert = (...words) => onceInFront(() => alert(...words))
  window.print = () => onceInFront(print)
  window.confirm = (...words) => isInFront() && confirm(...words)
  window.prompt = (...words) => (isInFront() ? prompt(...words) : null)
}

/** The frame itself, where the page around it is another site's. */
const wholePage = () => {
  try {
    return top?.document ? top : window
  } catch {
    return window
  }
}
