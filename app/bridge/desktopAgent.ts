import { contextBridge, ipcRenderer } from 'electron'

/** Electron puts these words before the sentence of a handler that failed. */
const FRAME = /^Error invoking remote method '.*?': (?:\w*Error: )?/

/** All that a page is given to reach the main process. It checks nothing, adds nothing and never gives up. */
contextBridge.exposeInMainWorld('desktopAgent', {
  invoke: async (channel: string, argument?: unknown) => {
    try {
      return await ipcRenderer.invoke(channel, argument)
    } catch (error) {
      throw new Error((error as Error).message.replace(FRAME, ''))
    }
  },
  on: (channel: string, handler: (payload?: unknown) => void) => {
    // Each registration has a function of its own, so that ending one leaves the others alone.
    const listener = (_event: unknown, payload?: unknown) => handler(payload)
    ipcRenderer.on(channel, listener)
    return () => {
      ipcRenderer.removeListener(channel, listener)
    }
  },
})
