import type { InputAction } from './inputAction'

/**
 * Presses the line end that closes a text which a model types. Text is pasted as it is, so the line end would become a
 * part of a file's name, and send no search.
 */
export const withTypedEnter = (action: InputAction): InputAction[] => {
  if (action.type !== 'typeText') return [action]
  const text = action.text.replace(/\r?\n$/, '')
  if (text === action.text) return [action]
  const { afterMs } = action
  const enter: InputAction = { type: 'keyTap', key: 'enter', ...(afterMs && { afterMs }) }
  return text ? [{ ...action, text }, enter] : [enter]
}
