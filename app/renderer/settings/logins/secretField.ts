import { findElements } from '../../elements'
import { emptySecret } from '../emptySecret'

/** The field for a password, with a button that shows it: one that is typed blind may be wrong. */
export const createSecretField = () => {
  const { credentialSecretInput, credentialRevealBtn } = findElements({
    credentialSecretInput: HTMLInputElement,
    credentialRevealBtn: HTMLButtonElement,
  })
  const reveal = (isRevealed: boolean) => {
    const label = isRevealed ? 'Hide password' : 'Show password'
    credentialSecretInput.type = isRevealed ? 'text' : 'password'
    credentialRevealBtn.ariaPressed = String(isRevealed)
    credentialRevealBtn.ariaLabel = label
    credentialRevealBtn.title = label
  }
  credentialRevealBtn.addEventListener('click', () => {
    reveal(credentialSecretInput.type === 'password')
    credentialSecretInput.focus()
  })
  return {
    read: () => credentialSecretInput.value,
    /** Leaves nothing that was typed on the screen. */
    clear: (placeholder: string) => {
      emptySecret(credentialSecretInput)
      credentialSecretInput.placeholder = placeholder
      credentialSecretInput.title = placeholder
      reveal(false)
    },
  }
}
