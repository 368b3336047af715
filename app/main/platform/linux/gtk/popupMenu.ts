import koffi from 'koffi'
import type { MenuLine } from '../menu/menu'
import { createListener, onSignal } from './gtk'

const gtk = koffi.load('libgtk-3.so.0')
const createMenu = gtk.func('void* gtk_menu_new()')
const createItem = gtk.func('void* gtk_menu_item_new_with_label(const char*)')
const createCheckBox = gtk.func('void* gtk_check_menu_item_new_with_label(const char*)')
const createSeparator = gtk.func('void* gtk_separator_menu_item_new()')
const setChecked = gtk.func('void gtk_check_menu_item_set_active(void*, int)')
const setEnabled = gtk.func('void gtk_widget_set_sensitive(void*, int)')
const setSubmenu = gtk.func('void gtk_menu_item_set_submenu(void*, void*)')
const append = gtk.func('void gtk_menu_shell_append(void*, void*)')
const show = gtk.func('void gtk_widget_show(void*)')
const destroy = gtk.func('void gtk_widget_destroy(void*)')
const popUp = gtk.func('void gtk_menu_popup(void*, void*, void*, void*, void*, int, int)')
const besideIcon: unknown = gtk.symbol('gtk_status_icon_position_menu')

/** A press of a mouse button. GTK wants to know for which one a menu opens. */
export type Press = { button: number; time: number }

type Dependencies = { icon: unknown; choose: (number: number) => void }

/** The menu of an icon. Labels are plain text, and of what is chosen only the line's number is told. */
export const createPopupMenu = ({ icon, choose }: Dependencies) => {
  const chosen = createListener((_item, number) => choose(number))
  let present: unknown

  const build = (lines: MenuLine[]) => {
    const menu: unknown = createMenu()
    for (const line of lines) append(menu, buildItem(line))
    return menu
  }
  const buildItem = ({ type, label, number, enabled, checked, submenu }: MenuLine) => {
    if (type === 'separator') return shown(createSeparator())
    const item: unknown = type === 'checkbox' ? createCheckBox(label) : createItem(label)
    if (type === 'checkbox') setChecked(item, Number(checked))
    setEnabled(item, Number(enabled))
    if (submenu) setSubmenu(item, build(submenu))
    else onSignal(item, 'activate', chosen, number)
    return shown(item)
  }

  const open = (lines: MenuLine[], { button, time }: Press) => {
    if (present) destroy(present)
    present = build(lines)
    popUp(present, null, null, besideIcon, icon, button, time)
  }
  return { open }
}

const shown = (item: unknown) => {
  show(item)
  return item
}
