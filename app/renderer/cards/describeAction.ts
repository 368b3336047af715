import { showHidden } from '../../shared/hiddenCharacters'
import { lookUp } from '../../shared/lookUp'
import type { HeldAction } from '../../shared/records/agentStep'

const press = ({ button }: HeldAction) => {
  if (button === 'right') return 'Right-click'
  return button === 'middle' ? 'Middle-click' : 'Click'
}

const LINES: Record<string, (action: HeldAction) => string> = {
  aimClick: (action) => `${press(action)} "${action.target}"`,
  clickAt: (action) => `${press(action)} at (${action.x}, ${action.y})`,
  click: (action) => `${press(action)} at the current pointer position`,
  moveMouse: ({ x, y }) => `Move pointer to (${x}, ${y})`,
  // Quoted like this, a line break that would send the text is seen too.
  typeText: ({ text }) => `Type ${JSON.stringify(text)}`,
  keyTap: ({ modifiers, key }) => `Press ${[modifiers ?? [], key].flat().join('+')}`,
  scroll: ({ dx, dy }) => `Scroll (dx ${dx ?? 0}, dy ${dy ?? 0})`,
  wait: ({ ms }) => `Wait ${ms}ms`,
}

/** Says in a line what an action does that waits for the user's approval, and hides nothing of it. */
export const describeAction = (action: HeldAction) =>
  showHidden(lookUp(LINES, action.type)?.(action) ?? JSON.stringify(action))
