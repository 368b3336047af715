import { win32 } from 'node:path'
import type { SystemWindow, WindowList } from '../desktop'

const ofMacOs: WindowList = {
  openWindows: async (options) => (await import('get-windows')).openWindows(options),
  activeWindow: async (options) => (await import('get-windows')).activeWindow(options),
}

const listWindows = async (): Promise<SystemWindow[]> => {
  const { Window } = await import('node-screenshots')
  const { pathOfProcess } = await import('./windowsCalls')
  return Window.all().map((window) => ({
    id: window.id(),
    title: window.title(),
    owner: {
      name: window.appName(),
      path: pathOfProcess(window.pid()),
      processId: window.pid(),
    },
    bounds: { x: window.x(), y: window.y(), width: window.width(), height: window.height() },
  }))
}
const ofWindows: WindowList = {
  openWindows: listWindows,
  activeWindow: async () => {
    const { pathOfProcess, readForegroundWindow } = await import('./windowsCalls')
    const active = readForegroundWindow()
    if (!active) return undefined
    const listed = (await listWindows()).find(({ id }) => id === active.id)
    if (listed) return listed
    // The desktop is not in the list.
    const { id, title, processId } = active
    const path = pathOfProcess(processId)
    return { id, title, owner: { name: win32.basename(path ?? '', '.exe'), path, processId } }
  },
}

export const windowList = process.platform === 'darwin' ? ofMacOs : ofWindows
