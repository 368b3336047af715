import {
  app,
  autoUpdater,
  BrowserWindow,
  dialog,
  globalShortcut,
  ipcMain,
  Menu,
  nativeImage,
  powerMonitor,
  powerSaveBlocker,
  safeStorage,
  screen,
  session,
  shell,
  systemPreferences,
  Tray,
} from 'electron'
import type { Platform } from '../platform'
import { electronClipboard } from './clipboard'
import { isPermitted } from './permissions'
import { screenshots } from './screenshots'
import { loadSyntheticInput } from './syntheticInput'
import { loadUpdater } from './updater'
import { windowList } from './windowList'

// Electron would otherwise quit with the last window.
app.on('window-all-closed', () => {})

// Real-time web connections must not tell a site the addresses of this computer.
app.commandLine.appendSwitch('disable-features', 'WebRtcHideLocalIpsWithMdns')
app.on('web-contents-created', (_event, page) => {
  page.setWebRTCIPHandlingPolicy('disable_non_proxied_udp')
})

// The default session, in which the program's own pages are, is created like all others.
app.on('session-created', (created) => {
  created.setPermissionRequestHandler((_page, permission, answer, details) => {
    const outside = 'externalURL' in details ? details.externalURL : undefined
    answer(isPermitted(permission, outside))
  })
})

/** Electron itself on Windows and macOS, with the parts that it lacks. */
export const platform: Platform = {
  app,
  // Electron takes only its own windows as parents, and there are no others.
  BrowserWindow: BrowserWindow as unknown as Platform['BrowserWindow'],
  session,
  ipcMain,
  shell,
  safeStorage,
  Menu,
  dialog,
  // Electron takes only its own images, and there are no others.
  Tray: Tray as unknown as Platform['Tray'],
  screen,
  nativeImage,
  clipboard: electronClipboard,
  globalShortcut,
  powerMonitor,
  powerSaveBlocker,
  systemPreferences,
  screenshots,
  windowList,
  loadSyntheticInput,
  loadUpdater,
  autoUpdater,
  isOwnProcess: (processId) => processId === process.pid,
}
