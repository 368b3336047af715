import { showHidden } from '../../shared/hiddenCharacters'
import { lookUp } from '../../shared/lookUp'
import type { HeldAction } from '../../shared/records/agentStep'

const press = ({ button, double }: HeldAction) => {
  if (button === 'right') return 'Right-click'
  if (button === 'middle') return 'Middle-click'
  return double ? 'Double-click' : 'Click'
}
/** With a key held, a click may choose a whole list. */
const held = ({ modifiers }: HeldAction) => {
  const keys = [modifiers ?? []].flat()
  return keys.length > 0 ? `, holding ${keys.join('+')}` : ''
}

const LINES: Record<string, (action: HeldAction) => string> = {
  aimClick: (action) => `${press(action)} "${action.target}"`,
  clickAt: (action) => `${press(action)} at (${action.x}, ${action.y})${held(action)}`,
  click: (action) => `${press(action)} at the current pointer position${held(action)}`,
  moveMouse: ({ x, y }) => `Move pointer to (${x}, ${y})`,
  // Quoted like this, a line break that would send the text is seen too.
  typeText: ({ text }) => `Type ${JSON.stringify(text)}`,
  keyTap: ({ modifiers, key }) => `Press ${[modifiers ?? [], key].flat().join('+')}`,
  scroll: ({ dx, dy, ...action }) => `Scroll (dx ${dx ?? 0}, dy ${dy ?? 0})${held(action)}`,
  wait: ({ ms }) => `Wait ${ms}ms`,
}

/** Describes an action that waits for the user's approval in one line, and hides nothing of it. */
export const describeAction = (action: HeldAction) =>
  showHidden(lookUp(LINES, action.type)?.(action) ?? JSON.stringify(action))
