/** Shows the icon in the tray and its menu, in a process of their own: GTK ends its process with the display. */
import koffi from 'koffi'
import type { MenuLine } from '../menu/menu'
import { createListener, listenToMain, onSignal, startGtk, tellMain } from './gtk'
import { createPopupMenu, type Press } from './popupMenu'

/** What is new about the icon, or the menu that was asked for. */
export type TrayOrder = {
  /** PNGs in base64: the same picture in several sizes, the smallest first. */
  pictures?: string[]
  toolTip?: string
  menu?: MenuLine[]
}
export type TrayEvent = 'click' | 'menu wanted' | { isShown: boolean } | { chosen: number }

const gtk = koffi.load('libgtk-3.so.0')
const createIcon = gtk.func('void* gtk_status_icon_new()')
const isEmbedded = gtk.func('int gtk_status_icon_is_embedded(void*)')
const getSize = gtk.func('int gtk_status_icon_get_size(void*)')
const setPicture = gtk.func('void gtk_status_icon_set_from_pixbuf(void*, void*)')
const setToolTip = gtk.func('void gtk_status_icon_set_tooltip_text(void*, const char*)')

const gdkPixbuf = koffi.load('libgdk_pixbuf-2.0.so.0')
const createPicture = gdkPixbuf.func('void* gdk_pixbuf_new(int, int, int, int, int)')
const readPicture = gdkPixbuf.func('void* gdk_pixbuf_new_from_stream(void*, void*, void*)')
const getWidth = gdkPixbuf.func('int gdk_pixbuf_get_width(void*)')
const fill = gdkPixbuf.func('void gdk_pixbuf_fill(void*, uint)')
const copyArea = gdkPixbuf.func(
  'void gdk_pixbuf_copy_area(void*, int, int, int, int, void*, int, int)',
)
const createStream = koffi
  .load('libgio-2.0.so.0')
  .func('void* g_memory_input_stream_new_from_data(void*, intptr_t, void*)')
const unref = koffi.load('libgobject-2.0.so.0').func('void g_object_unref(void*)')

const COLOURS = { space: 0, hasAlpha: 1, bits: 8 }
/** GTK scales what it is given to the nearest of these. */
const DRAWN_SIZES = [16, 24, 32, 48]

// GTK is to count pixels of the screen, or a display of twice the usual density would get a coarse picture.
process.env.GDK_SCALE = '1'
startGtk()
const icon: unknown = createIcon()
const menu = createPopupMenu({ icon, choose: (number) => tellMain({ chosen: number }) })
let pictures: unknown[] = []
let press: Press = { button: 0, time: 0 }

/** The largest picture that fits, pixel for pixel. */
const draw = () => {
  const room: number = getSize(icon)
  const size = DRAWN_SIZES.reduce((best, next) =>
    Math.abs(next - room) < Math.abs(best - room) ? next : best,
  )
  const picture = pictures.findLast((picture) => getWidth(picture) <= Math.min(size, room))
  if (!picture) return setPicture(icon, pictures[0])
  const width: number = getWidth(picture)
  const margin = Math.floor((size - width) / 2)
  const { space, hasAlpha, bits } = COLOURS
  const canvas: unknown = createPicture(space, hasAlpha, bits, size, size)
  fill(canvas, 0)
  copyArea(picture, 0, 0, width, width, canvas, margin, margin)
  setPicture(icon, canvas)
  unref(canvas)
}
const decode = (png: string) => {
  const bytes = Buffer.from(png, 'base64')
  const stream: unknown = createStream(bytes, bytes.length, null)
  const picture: unknown = readPicture(stream, null, null)
  unref(stream)
  return picture
}
const receive = (order: TrayOrder) => {
  if (order.toolTip !== undefined) setToolTip(icon, order.toolTip)
  if (order.menu) menu.open(order.menu, press)
  if (order.pictures) {
    pictures.forEach(unref)
    pictures = order.pictures.map(decode)
    draw()
  }
}

const on = (signal: string, listen: Parameters<typeof createListener>[0]) =>
  onSignal(icon, signal, createListener(listen))
on('notify::size', draw)
on('notify::embedded', () => tellMain({ isShown: isEmbedded(icon) === 1 }))
on('activate', () => tellMain('click'))
on('popup-menu', (_icon, button, time) => {
  press = { button, time }
  tellMain('menu wanted')
})
listenToMain(receive)
