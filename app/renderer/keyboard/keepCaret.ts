import { giveKeyboard } from './guardPresses'
import { isTextField } from './whoHasIt'

/** Gives a field its caret back where it has only the keyboard left. What the user types there would be lost. */
export const keepCaret = () => {
  // A dialog gives the keyboard back to a field, but not the caret if the user has clicked in the dialog.
  addEventListener('close', giveCaretBack, { capture: true })
  // Undo and Redo take the caret to what was typed last, also in a dialog that is closed by now.
  addEventListener('beforeinput', ({ inputType }) => {
    if (!inputType.startsWith('history')) return
    // The caret goes only after this, and the next letter may come before a timer.
    setTimeout(giveCaretBack)
    addEventListener('keydown', giveCaretBack, { capture: true, once: true })
  })
}

const giveCaretBack = () => {
  const field = document.activeElement as HTMLElement
  const selection = getSelection()
  const hasCaret = selection?.anchorNode?.childNodes[selection.anchorOffset] === field
  if (!isTextField(field) || hasCaret) return
  // A field gets a caret only together with the keyboard, which this one has already.
  field.blur()
  giveKeyboard(field)
}
