import type { InputAction } from './inputAction'

/**
 * Presses the line end that closes a text which a model types. All text is pasted, and with it the name of a file would
 * end in a line end, and no search would be sent.
 */
export const withTypedEnter = (action: InputAction): InputAction[] => {
  if (action.type !== 'typeText') return [action]
  const text = action.text.replace(/\r?\n$/, '')
  if (text === action.text) return [action]
  const { afterMs } = action
  const enter: InputAction = { type: 'keyTap', key: 'enter', ...(afterMs && { afterMs }) }
  return text ? [{ ...action, text }, enter] : [enter]
}
