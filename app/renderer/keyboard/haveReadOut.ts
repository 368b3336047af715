import { MOMENT_MS } from '../../shared/moment'
import { giveKeyboard } from './guardPresses'

/**
 * Lets a screen reader say what has just opened. Some know that by themselves only where a text field gets the keyboard.
 * Otherwise the dialog has to have it first. No press is meant for its first control so soon.
 */
export const haveReadOut = (dialog: HTMLDialogElement) => {
  const first = document.activeElement as HTMLElement
  if (first.matches('input')) return
  dialog.focus()
  setTimeout(() => document.activeElement === dialog && giveKeyboard(first), MOMENT_MS)
}
