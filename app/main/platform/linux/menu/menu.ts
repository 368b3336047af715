import type { MenuItem, MenuItemOptions, Menus } from '../../menus'
import { type MenuWindow, STANDARD_ITEMS } from './standardItems'

/** One line of a menu, for whoever draws it. */
export type MenuLine = Pick<
  MenuItemOptions,
  'label' | 'accelerator' | 'registerAccelerator' | 'type'
> & {
  /** Unique among the lines of all menus. */
  number: number
  enabled: boolean
  checked: boolean
  submenu?: Omit<MenuLine, 'submenu'>[]
}
export type LinuxMenu = ReturnType<typeof buildMenu>

let lastNumber = 0

/** Builds a menu that calls `changed` whenever something is written to one of its items. */
const buildMenu = (template: MenuItemOptions[], changed: () => void) => {
  const itemsById = new Map<string, MenuItem>()
  const commands = new Map<number, (window?: MenuWindow) => void>()

  const build = (options: MenuItemOptions): MenuLine => {
    const { id, role, click, enabled = true, checked = false, submenu, ...look } = options
    const standard = role && STANDARD_ITEMS[role]
    const { act, ...standardLook } = standard ?? {}
    lastNumber += 1
    const line: MenuLine = {
      number: lastNumber,
      ...standardLook,
      ...look,
      enabled,
      checked,
      submenu: submenu?.map(build),
    }
    const item = new Proxy<MenuItem>(line, {
      set: (...write) => {
        const isWritten = Reflect.set(...write)
        changed()
        return isWritten
      },
    })
    if (id) itemsById.set(id, item)
    commands.set(line.number, (window) => {
      if (!line.enabled) return
      if (line.type === 'checkbox') item.checked = !item.checked
      click?.(item)
      if (window) act?.(window)
    })
    return line
  }
  return {
    /** The lines are always as they are now. */
    lines: template.map(build),
    getMenuItemById: (id: string) => itemsById.get(id) ?? null,
    /** Does nothing for a line that is disabled or not there. Standard items need the window. */
    choose: (number: number, window?: MenuWindow) => commands.get(number)?.(window),
  }
}

/** The application menu, which every window draws for itself, and the menus of others. */
export const createMenus = ({ changed }: { changed: () => void }) => {
  let applicationMenu: LinuxMenu | null = null
  return {
    buildFromTemplate: (template: MenuItemOptions[]) => buildMenu(template, changed),
    setApplicationMenu: (menu: LinuxMenu | null) => {
      applicationMenu = menu
      changed()
    },
    getApplicationMenu: () => applicationMenu,
  } satisfies Menus
}
