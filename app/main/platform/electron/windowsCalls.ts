import koffi from 'koffi'

const QUERY_LIMITED_INFORMATION = 0x1000
const MOST_CHARACTERS = 32_768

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

/** The program's file, which may be kept from us. */
export const pathOfProcess = (processId: number) => {
  const handle: unknown = openProcess(QUERY_LIMITED_INFORMATION, 0, processId)
  if (!handle) return undefined
  const path = Buffer.alloc(MOST_CHARACTERS * 2)
  const length = [MOST_CHARACTERS]
  const known = queryImageName(handle, 0, path, length)
  closeHandle(handle)
  return known ? path.toString('utf16le', 0, (length[0] ?? 0) * 2) : undefined
}

/** The desktop, too, can be in front. Undefined while nothing is, such as during a change of windows. */
export const readForegroundWindow = () => {
  const id = Number(getForegroundWindow())
  if (!id) return undefined
  const processId = [0]
  getProcess(id, processId)
  const text = Buffer.alloc(MOST_CHARACTERS * 2)
  const length = getText(id, text, MOST_CHARACTERS)
  return { id, title: text.toString('utf16le', 0, length * 2), processId: processId[0] ?? 0 }
}
