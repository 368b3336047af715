import type { InputAction } from './inputAction'

/**
 * Presses the key that a model means by the line end or the tab which closes a text. Text is pasted as it is, so they
 * would become a part of a file's name or a login, and lead to no next field. Below other lines a tab only indents.
 */
export const withClosingKey = (action: InputAction): InputAction[] => {
  if (action.type !== 'typeText') return [action]
  const isTab = /^[^\n]*\t$/.test(action.text)
  const text = action.text.replace(isTab ? /\t$/ : /\r?\n$/, '')
  if (text === action.text) return [action]
  const { afterMs } = action
  const key = isTab ? 'tab' : 'enter'
  const press: InputAction = { type: 'keyTap', key, ...(afterMs && { afterMs }) }
  return text ? [{ ...action, text }, press] : [press]
}
