/** Shows one message box, in a process of its own that ends with the answer. */
import koffi from 'koffi'
import type { MessageBoxOptions } from '../../menus'
import { createListener, listenToMain, onSignal, startGtk, tellMain } from './gtk'

export type BoxOrder = Pick<MessageBoxOptions, 'type' | 'title' | 'message' | 'detail'> & {
  buttons: string[]
  defaultId: number
  /** The X window that it belongs to. */
  parent?: number
}

const gtk = koffi.load('libgtk-3.so.0')
const createBox = gtk.func('void* gtk_message_dialog_new(void*, int, int, int, const char*, ...)')
const setDetail = gtk.func('void gtk_message_dialog_format_secondary_text(void*, const char*, ...)')
const getTextArea = gtk.func('void* gtk_message_dialog_get_message_area(void*)')
const setMarginTop = gtk.func('void gtk_widget_set_margin_top(void*, int)')
const setTitle = gtk.func('void gtk_window_set_title(void*, const char*)')
const addButton = gtk.func('void* gtk_dialog_add_button(void*, const char*, int)')
const setDefault = gtk.func('void gtk_dialog_set_default_response(void*, int)')
const realize = gtk.func('void gtk_widget_realize(void*)')
const getWindow = gtk.func('void* gtk_widget_get_window(void*)')
const present = gtk.func('void gtk_window_present(void*)')

const gdk = koffi.load('libgdk-3.so.0')
const getDisplay = gdk.func('void* gdk_display_get_default()')
const findWindow = gdk.func('void* gdk_x11_window_foreign_new_for_display(void*, ulong)')
const setParent = gdk.func('void gdk_window_set_transient_for(void*, void*)')

/** A box comes by itself, and a press that was begun before was not meant for it. */
const TAKES_NO_PRESS_MS = 500
/** Below a title bar that is not GTK's own, the texts would stick to the edge. */
const MARGIN = 16
const TYPES = ['info', 'warning', 'question', 'error']
const MODAL = 1
const NO_BUTTONS = 0
/** Goes before a text, which would otherwise be read as a format. */
const TEXT = ['%s', 'const char*'] as const

const show = ({ type, title, message, detail, buttons, defaultId, parent }: BoxOrder) => {
  const look = [parent ? MODAL : 0, TYPES.indexOf(type), NO_BUTTONS]
  const box: unknown = createBox(null, ...look, ...TEXT, message)
  setMarginTop(getTextArea(box), MARGIN)
  setTitle(box, title)
  if (detail) setDetail(box, ...TEXT, detail)
  for (const [id, label] of buttons.entries()) {
    // A single underscore would underline the next letter.
    addButton(box, label.replaceAll('_', '__'), id)
  }
  setDefault(box, defaultId)
  onSignal(box, 'response', answered)
  onSignal(box, 'map-event', appeared)
  realize(box)
  const parentWindow: unknown = parent && findWindow(getDisplay(), parent)
  if (parentWindow) setParent(getWindow(box), parentWindow)
  present(box)
}

let appearedAt = Number.POSITIVE_INFINITY
const appeared = createListener(() => {
  appearedAt = performance.now()
})

/** A box that is dismissed gives a number below 0. */
const answered = createListener((_box, id) => {
  if (id >= 0 && performance.now() < appearedAt + TAKES_NO_PRESS_MS) return
  if (id >= 0) tellMain(id)
  process.exit()
})

startGtk()
listenToMain(show)
