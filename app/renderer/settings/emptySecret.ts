/**
 * Empties a field for a key or a password, so that Undo and Redo do not bring it back either: the browser forgets what
 * was typed into a field only when the field changes its type.
 */
export const emptySecret = (field: HTMLInputElement) => {
  field.value = ''
  field.type = 'text'
  field.type = 'password'
}
