import { readSync, writeSync } from 'node:fs'
import koffi from 'koffi'

koffi.proto('void SignalListener(void*, int, int)')
koffi.proto('int InputListener(int, int, void*)')

const gtk = koffi.load('libgtk-3.so.0')
const initialize = gtk.func('int gtk_init_check(void*, void*)')
const runMainLoop = gtk.func('void gtk_main()')

const glib = koffi.load('libglib-2.0.so.0')
const setProgramName = glib.func('void g_set_prgname(const char*)')
const watchFile = glib.func('uint g_unix_fd_add(int, int, InputListener*, void*)')
const INPUT = 0
const OUTPUT = 1
const READABLE_OR_CLOSED = 1 | 16
const GO_ON = 1
const MOST_BYTES = 1 << 16

const gdk = koffi.load('libgdk-3.so.0')
const setProgramClass = gdk.func('void gdk_set_program_class(const char*)')

const gobject = koffi.load('libgobject-2.0.so.0')
const connectSignal = gobject.func(
  'ulong g_signal_connect_data(void*, const char*, SignalListener*, intptr_t, void*, int)',
)

/** To be called once, before anything else of GTK is used. */
export const startGtk = () => {
  // X11 also in a Wayland session, which has no tray: all windows of the program go through it.
  process.env.GDK_BACKEND = 'x11'
  // The names under which docks and task bars group and list all windows of the program.
  setProgramName('velmolink')
  if (!initialize(null, null)) process.exit(1)
  setProgramClass('VelmoLink')
}

/** The listener gets what the signal tells as whole numbers, followed by the number given here. */
export const onSignal = (object: unknown, signal: string, listener: SignalListener, number = 0) =>
  connectSignal(object, signal, listener, number, null, 0)

type SignalListener = ReturnType<typeof createListener>
export const createListener = (listen: (object: unknown, first: number, second: number) => void) =>
  koffi.register(listen, 'SignalListener*')

export const tellMain = (message: unknown) => writeSync(OUTPUT, `${JSON.stringify(message)}\n`)

/** Returns only when the main process has ended. Node's own events wait for as long. */
export const listenToMain = <Message>(receive: (message: Message) => void) => {
  let rest = Buffer.alloc(0)
  const read = () => {
    const bytes = Buffer.alloc(MOST_BYTES)
    const length = readSync(INPUT, bytes)
    if (length === 0) process.exit()
    const lines = Buffer.concat([rest, bytes.subarray(0, length)])
    const end = lines.lastIndexOf('\n') + 1
    rest = lines.subarray(end)
    for (const line of lines.toString('utf8', 0, end).split('\n').slice(0, -1)) {
      receive(JSON.parse(line))
    }
    return GO_ON
  }
  watchFile(INPUT, READABLE_OR_CLOSED, koffi.register(read, 'InputListener*'), null)
  runMainLoop()
}
