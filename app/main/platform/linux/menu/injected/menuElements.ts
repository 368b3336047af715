import type { MenuLine } from '../menu'
import { shownAccelerator } from './accelerator'

const ROLES = { checkbox: 'menuitemcheckbox', separator: 'separator' }

/** Draws the bar, each of its items followed by the menu that unfolds from it. Labels are text, never markup. */
export const drawMenuBar = (lines: MenuLine[]) => element('menubar', lines.flatMap(drawLine))

const drawLine = ({ number, type, label = '', accelerator, submenu }: MenuLine) => {
  const item = element(type ? ROLES[type] : 'menuitem', [label])
  if (type === 'separator') return [item]
  item.id = String(number)
  item.tabIndex = -1
  if (accelerator) {
    const keys = document.createElement('kbd')
    keys.textContent = shownAccelerator(accelerator)
    item.append(keys)
  }
  if (!submenu) return [item]
  item.ariaHasPopup = 'menu'
  item.ariaExpanded = 'false'
  const menu = element('menu', submenu.flatMap(drawLine))
  menu.ariaLabel = label
  return [item, menu]
}
const element = (role: string, content: (string | Node)[]) => {
  const made = document.createElement('div')
  made.role = role
  made.append(...content)
  return made
}
