import koffi from 'koffi'

const ANSWER_TIMEOUT_MS = 1000

const BUSES = { system: 1, session: 2 }
/** The flags of GDBusConnection for a client of a message bus. */
const AS_CLIENT = 1 | 8

type Question = {
  bus: keyof typeof BUSES
  service: string
  path: string
  method: string
  timeoutMs?: number
}

/**
 * Asks a service of the desktop. What it is given and what it answers is text, as GLib writes values, and empty when
 * nobody answers. A program that was started for the question would hold everything up for a second on a busy computer.
 */
export const askBus = (question: Question, given = '()'): string => {
  const { bus, service, path, method, timeoutMs = ANSWER_TIMEOUT_MS } = question
  const glib = loadGlib()
  const connection = connectTo(bus)
  const parameters = glib.parse(null, given, null, null, null)
  const end = method.lastIndexOf('.')
  const call = [service, path, method.slice(0, end), method.slice(end + 1), parameters] as const
  const answer = connection && glib.call(connection, ...call, null, 0, timeoutMs, null, null)
  glib.forgetValue(parameters)
  if (!answer) return ''
  const text = glib.print(answer, 1)
  glib.forgetValue(answer)
  return text
}

/** Asks for what a service tells of one of its objects. */
export const askProperty = (object: Omit<Question, 'method'>, type: string, name: string) => {
  const method = 'org.freedesktop.DBus.Properties.Get'
  return askBus({ ...object, method }, `('${type}', '${name}')`)
}

/** The open connections, by the addresses of their buses. */
const connections = new Map<string, unknown>()

/** A bus that has ended gets a new connection, and so does the next session's. */
const connectTo = (bus: keyof typeof BUSES) => {
  const glib = loadGlib()
  const address = glib.addressOf(BUSES[bus], null, null)
  const known = address && connections.get(address)
  if (!address || (known && !glib.isClosed(known))) return known
  if (known) glib.forgetConnection(known)
  const connection = glib.connect(address, AS_CLIENT, null, null, null)
  connections.set(address, connection)
  return connection
}

let loaded: ReturnType<typeof load> | undefined
const loadGlib = () => {
  loaded ??= load()
  return loaded
}
const load = () => {
  const gio = koffi.load('libgio-2.0.so.0')
  const glib = koffi.load('libglib-2.0.so.0')
  const gobject = koffi.load('libgobject-2.0.so.0')
  koffi.disposable('GlibText', 'str')
  return {
    addressOf: gio.func('GlibText g_dbus_address_get_for_bus_sync(int, void*, void*)'),
    connect: gio.func(
      'void* g_dbus_connection_new_for_address_sync(const char*, int, void*, void*, void*)',
    ),
    isClosed: gio.func('int g_dbus_connection_is_closed(void*)'),
    call: gio.func(`void* g_dbus_connection_call_sync(void*, const char*, const char*, const char*,
      const char*, void*, void*, int, int, void*, void*)`),
    parse: glib.func('void* g_variant_parse(void*, const char*, void*, void*, void*)'),
    print: glib.func('GlibText g_variant_print(void*, int)'),
    forgetValue: glib.func('void g_variant_unref(void*)'),
    forgetConnection: gobject.func('void g_object_unref(void*)'),
  }
}
