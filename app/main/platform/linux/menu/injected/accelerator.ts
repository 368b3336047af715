import { latinKey } from '../../injected/latinKey'

/** The words of accelerators and of the browser, as people read them on their keys. */
const SHOWN: Record<string, string> = {
  CmdOrCtrl: 'Ctrl',
  Control: 'Ctrl',
  Escape: 'Esc',
  Plus: '+',
  // The key that is plus with Shift.
  '=': '+',
}
const MODIFIERS = ['Ctrl', 'Alt', 'Shift', 'Super']

const show = (held: (string | false)[], key: string) =>
  [...MODIFIERS.filter((name) => held.includes(name)), SHOWN[key] ?? key].join('+')

/** "CmdOrCtrl+N" is shown as "Ctrl+N". */
export const shownAccelerator = (accelerator: string) => {
  const names = accelerator.split('+').map((name) => SHOWN[name] ?? name)
  return show(names, names.pop() ?? '')
}

type Press = Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'altKey' | 'shiftKey' | 'metaKey'>

/** Names the pressed keys in the same words. */
export const pressedAccelerator = (press: Press) => {
  const key = latinKey(press)
  // Which signs take Shift differs from keyboard to keyboard.
  const isShifted = press.shiftKey && /[a-z]/i.test(key)
  const held = [
    press.ctrlKey && 'Ctrl',
    press.altKey && 'Alt',
    isShifted && 'Shift',
    press.metaKey && 'Super',
  ]
  return show(held, key.length === 1 ? key.toUpperCase() : key)
}
