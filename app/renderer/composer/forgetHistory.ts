/**
 * Lets Undo and Redo bring back nothing that was written in a field until now. The browser keeps one history for all that
 * was ever typed there, in other chats and by other users too.
 */
export const forgetHistory = (field: HTMLElement) => {
  const isWriting = document.activeElement === field
  // With an element that is removed, the browser forgets its history.
  field.parentElement?.insertBefore(field, field.nextSibling)
  if (isWriting) field.focus({ preventScroll: true })
}
