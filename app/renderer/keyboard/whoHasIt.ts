/** A dialog, a menu, a lock or another page lies over the chat: no key is meant for what is below. */
export const isCovered = () =>
  document.querySelector('dialog:modal, :popover-open, #appRoot[inert], .page-view') !== null

/** Letters typed there are text. A switch takes none. */
export const isTextField = (target: EventTarget | null) =>
  target instanceof Element &&
  target.matches('textarea, select, input:not([type="checkbox"]), [contenteditable]')

/** Nobody has the keyboard, and no text is selected that somebody may want to copy. */
export const isFree = () => {
  const { activeElement, body } = document
  const isUsable = activeElement?.checkVisibility() && !activeElement.matches(':disabled')
  const hasNobody = !isUsable || activeElement === body
  return hasNobody && Boolean(getSelection()?.isCollapsed ?? true)
}
