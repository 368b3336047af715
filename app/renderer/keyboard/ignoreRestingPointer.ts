import { MOMENT_MS } from '../../shared/moment'

/**
 * Marks the page while a pointer only rests there, and so keeps nothing open: its user works by key, or has chosen a chat
 * in the list, which may lie over that chat.
 */
export const ignoreRestingPointer = () => {
  const { documentElement } = document
  const rest = () => documentElement.toggleAttribute('data-resting', true)
  let choosing: ReturnType<typeof setTimeout>
  addEventListener('keydown', rest, { capture: true })
  addEventListener('click', ({ target }) => {
    const isChoice = (target as Element).closest('.chat, #newChatBtn')
    // A second press, too, is for the list.
    if (isChoice) choosing = setTimeout(rest, MOMENT_MS)
  })
  addEventListener('pointermove', () => {
    clearTimeout(choosing)
    documentElement.removeAttribute('data-resting')
  })
}
