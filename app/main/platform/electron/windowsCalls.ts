import koffi from 'koffi'
import type { Rectangle } from '../desktop'

const QUERY_LIMITED_INFORMATION = 0x1000
const MOST_CHARACTERS = 32_768
/** Given more room, Windows writes nothing. */
const LONGEST_CLASS = 256

const kernel = koffi.load('kernel32.dll')
const openProcess = kernel.func('void* __stdcall OpenProcess(uint32_t, int, uint32_t)')
const queryImageName = kernel.func(
  'int __stdcall QueryFullProcessImageNameW(void*, uint32_t, void*, _Inout_ uint32_t*)',
)
const closeHandle = kernel.func('int __stdcall CloseHandle(void*)')

const user = koffi.load('user32.dll')
const getForegroundWindow = user.func('uintptr_t __stdcall GetForegroundWindow()')
const getProcess = user.func(
  'uint32_t __stdcall GetWindowThreadProcessId(uintptr_t, _Out_ uint32_t*)',
)
const getText = user.func('int __stdcall GetWindowTextW(uintptr_t, void*, int)')
const getClass = user.func('int __stdcall GetClassNameW(uintptr_t, void*, int)')
const getEdges = user.func('int __stdcall GetWindowRect(uintptr_t, void*)')
const isVisible = user.func('int __stdcall IsWindowVisible(uintptr_t)')
const getLong = user.func('intptr_t __stdcall GetWindowLongPtrW(uintptr_t, int)')
const EXTENDED_STYLE = -20
/** With both of these (layered and transparent) a window gets no clicks. */
const CLICK_THROUGH = 0x80020
koffi.proto('int __stdcall OnWindow(uintptr_t, intptr_t)')
const enumerate = user.func('int __stdcall EnumWindows(OnWindow*, intptr_t)')

const composer = koffi.load('dwmapi.dll')
const getAttribute = composer.func(
  'int __stdcall DwmGetWindowAttribute(uintptr_t, uint32_t, _Out_ uint32_t*, uint32_t)',
)
const CLOAKED = 14

/** The file of the program that a process runs. Undefined where it is kept from us. */
export const pathOfProcess = (processId: number) => {
  const handle: unknown = openProcess(QUERY_LIMITED_INFORMATION, 0, processId)
  if (!handle) return undefined
  const path = Buffer.alloc(MOST_CHARACTERS * 2)
  const length = [MOST_CHARACTERS]
  const known = queryImageName(handle, 0, path, length)
  closeHandle(handle)
  return known ? path.toString('utf16le', 0, (length[0] ?? 0) * 2) : undefined
}

export type ShownWindow = {
  id: number
  title: string
  className: string
  processId: number
  bounds: Rectangle
  /** It only shows something above the others, such as how fast a game is. */
  letsClicksThrough: boolean
}

/** The window in front, or the desktop. Undefined while there is none, such as during a change of windows. */
export const readForegroundWindow = () => {
  const id = Number(getForegroundWindow())
  return id ? readWindow(id) : undefined
}

/** The windows that can be seen, front to back, without those on other virtual desktops. */
export const readShownWindows = () => {
  const ids: number[] = []
  const goOn = 1
  enumerate((id: number | bigint) => {
    ids.push(Number(id))
    return goOn
  }, 0)
  return ids.filter((id) => isVisible(id) && !isCloaked(id)).map(readWindow)
}

const isCloaked = (id: number) => {
  const cloaked = [0]
  getAttribute(id, CLOAKED, cloaked, 4)
  return cloaked[0] !== 0
}

const readWindow = (id: number): ShownWindow => {
  const processId = [0]
  getProcess(id, processId)
  const edges = Buffer.alloc(16)
  getEdges(id, edges)
  const [x, y] = [edges.readInt32LE(0), edges.readInt32LE(4)]
  return {
    id,
    title: readText(getText, id, MOST_CHARACTERS),
    className: readText(getClass, id, LONGEST_CLASS),
    processId: processId[0] ?? 0,
    bounds: { x, y, width: edges.readInt32LE(8) - x, height: edges.readInt32LE(12) - y },
    letsClicksThrough: (Number(getLong(id, EXTENDED_STYLE)) & CLICK_THROUGH) === CLICK_THROUGH,
  }
}
const readText = (read: typeof getText, id: number, longest: number) => {
  const text = Buffer.alloc(longest * 2)
  return text.toString('utf16le', 0, read(id, text, longest) * 2)
}
