/**
 * Prints whether the field that has the keyboard shows what is typed: "hidden", "shown", or nothing where its program
 * does not tell. Programs drawn with GTK or Qt always tell, and browsers only where the desktop's help for blind people
 * is on.
 */
import koffi from 'koffi'

/** Numbers of the library's own: roles and states of what a window is made of. */
const ROLE = { passwordText: 40, text: 61, entry: 79 }
const STATE = { active: 1, focused: 12 }
/** A page can have any number of parts, and each question takes a tenth of a millisecond. */
const MOST_PARTS = 3000
const ANSWER_TIMEOUT_MS = 300

const atspi = koffi.load('libatspi.so.0')
const start = atspi.func('int atspi_init()')
const setTimeouts = atspi.func('void atspi_set_timeout(int, int)')
const getDesktop = atspi.func('void* atspi_get_desktop(int)')
const countChildren = atspi.func('int atspi_accessible_get_child_count(void*, void*)')
const getChild = atspi.func('void* atspi_accessible_get_child_at_index(void*, int, void*)')
const getRole = atspi.func('int atspi_accessible_get_role(void*, void*)')
const getStates = atspi.func('void* atspi_accessible_get_state_set(void*)')
const contains = atspi.func('int atspi_state_set_contains(void*, int)')

const partsOf = function* (part: unknown): Generator<unknown> {
  const count: number = countChildren(part, null)
  for (let at = 0; at < count; at++) {
    const child: unknown = getChild(part, at, null)
    if (child) yield child
  }
}
const is = (part: unknown, state: number) => contains(getStates(part), state) === 1

let left = MOST_PARTS
const findFocused = (part: unknown): unknown => {
  if (left-- <= 0) return null
  // Within a field there may be further parts, of which the last one has the keyboard.
  for (const child of partsOf(part)) {
    const found = findFocused(child)
    if (found) return found
  }
  return is(part, STATE.focused) ? part : null
}

if (start() === 0) {
  setTimeouts(ANSWER_TIMEOUT_MS, ANSWER_TIMEOUT_MS)
  const windows = [...partsOf(getDesktop(0))].flatMap((program) => [...partsOf(program)])
  const front = windows.find((window) => is(window, STATE.active))
  const field = front && findFocused(front)
  const role: number = field ? getRole(field, null) : 0
  if (role === ROLE.passwordText) process.stdout.write('hidden')
  if (role === ROLE.text || role === ROLE.entry) process.stdout.write('shown')
}
