import { loadEnvFile } from './loadEnv'
import { choosePlatform } from './platform/choosePlatform'
import type { BrowserWindow, Platform } from './platform/platform'

/**
 * How the main process starts, shows its window and ends. The parts of the program are made in
 * `registerIpc`, where a new one belongs; here stands only what concerns the process as a whole.
 */
const start = async (platform: Platform) => {
  const { app, ipcMain, safeStorage } = platform
  let envFileError: unknown
  try {
    loadEnvFile(app.getAppPath())
  } catch (error) {
    envFileError = error
  }
  // The data folder follows the name: a source checkout has one of its own.
  if (!app.isPackaged) app.setName('VelmoLink-Dev')
  if (!app.requestSingleInstanceLock()) return app.quit()

  const ready = app.whenReady()
  // Loaded only after the `.env` file, since some modules read the environment.
  const { registerIpc } = await import('./registerIpc')
  const { installProcessDiagnostics } = await import('./shell/processDiagnostics')
  const { bringToFront, createMainWindow } = await import('./shell/mainWindow')
  const { summarizeError } = await import('./state/debugLog')
  await ready

  let mainWindow: BrowserWindow | null = null
  let quitting = false
  const getMainWindow = () => mainWindow

  const { debug, snapshot } = registerIpc({ app, ipcMain, safeStorage, getMainWindow })
  app.on('before-quit', () => {
    quitting = true
    debug('app.quit', {})
  })
  installProcessDiagnostics({ app, debug, getMainWindow })
  debug('app.start', snapshot())
  if (envFileError) debug('app.envFileUnread', summarizeError(envFileError))

  const showMainWindow = () => {
    if (quitting) return
    if (mainWindow) return bringToFront(mainWindow)
    mainWindow = createMainWindow({
      platform,
      debug,
      // Without a tray icon nothing could bring a hidden window back.
      staysResident: () => false,
      onClosed: () => {
        mainWindow = null
        app.quit()
      },
    })
  }
  showMainWindow()
  app.on('second-instance', showMainWindow)
  app.on('activate', showMainWindow)
}

// As the process that watches mouse and keyboard, the program does nothing else.
if (process.env.VL_INPUT_HOOK_WORKER !== '1') start(await choosePlatform())
