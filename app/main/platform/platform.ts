import type { BrowserWindow, Preventable, WebContents, WindowOptions } from './browserWindows'
import type {
  Clipboard,
  GlobalShortcut,
  ImageService,
  NativeImage,
  Screen,
  Screenshots,
  SyntheticInput,
  SystemPreferences,
  WindowList,
} from './desktop'
import type { Dialog, Menus, Tray } from './menus'
import type { OverlayOptions, OverlayWindow } from './overlayWindows'
import type { PowerMonitor, PowerSaveBlocker } from './powerMonitor'
import type { Partitions, SiteWindow, SiteWindowOptions } from './siteWindows'

/**
 * What the program asks of the operating system, in the names and shapes of Electron's own module. It holds no more
 * than is used. What takes a command of the system instead, such as placing the window of another program, is run by
 * `commands.ts`.
 */
export interface Platform {
  app: Application
  BrowserWindow: {
    new (options: WindowOptions): BrowserWindow
    new (options: OverlayOptions): OverlayWindow
    new (options: SiteWindowOptions): SiteWindow
  }
  session: Partitions
  ipcMain: RequestRegistry
  shell: Shell
  safeStorage: SafeStorage

  Menu: Menus
  Tray: new (image: NativeImage) => Tray
  dialog: Dialog

  screen: Screen
  nativeImage: ImageService
  clipboard: Clipboard
  globalShortcut: GlobalShortcut
  powerMonitor: PowerMonitor
  powerSaveBlocker: PowerSaveBlocker
  /** Exists on macOS only. */
  systemPreferences?: SystemPreferences

  // What Electron lacks.
  screenshots: Screenshots
  windowList: WindowList
  /** Whether the field that has the keyboard shows what is typed. Null where nobody tells. Missing where nobody can. */
  showsTyping?(): Promise<boolean | null>
  /**
   * Whether an open menu gets all that is typed, whichever window is in front. Answers only once no key is down, which
   * would make a chord of a posted one. Missing where no menu does that.
   */
  isMenuOpen?(): Promise<boolean>
  /** Fails where the library for it is missing. */
  loadSyntheticInput(): SyntheticInput
  /** Missing on Linux, where nothing is packaged. */
  loadUpdater?(): Promise<Updater>
  /** Tells of a quit for an update before the windows close. On macOS `before-quit` comes after that. */
  autoUpdater?: { on(event: 'before-quit-for-update', listener: () => void): unknown }
  /** Whether the windows of this process are the program's own. */
  isOwnProcess(processId: number): boolean
}

export interface Shell {
  /** Where `activate` is false, macOS leaves the browser behind the program in front. */
  openExternal(address: string, options?: { activate: boolean }): Promise<void>
  /** Answers an error text, empty when the folder is open. */
  openPath(path: string): Promise<string>
  /** Shows the file selected in its folder. */
  showItemInFolder(path: string): void
}

export interface Application {
  readonly isPackaged: boolean
  getAppPath(): string
  getVersion(): string
  getLocale(): string
  getName(): string
  /** The data folder follows the name, so this comes before anything that asks for the folder. */
  setName(name: string): void
  /** Windows shows notices only of a program with the id of its shortcut. Exists there. */
  setAppUserModelId?(id: string): void
  getPath(name: 'userData'): string
  /** One process per data folder: the first one is told of every later start. */
  requestSingleInstanceLock(): boolean
  whenReady(): Promise<void>
  /** Announces the end with `before-quit`, lets the windows close, and ends the process. */
  quit(): void
  /** Ends the process at once and announces nothing. Asked for on macOS only. */
  exit?(code: number): void
  /** The program that opens such addresses. Exists on Windows and macOS. */
  getApplicationInfoForProtocol?(address: string): Promise<{ path: string }>
  /** Exists on macOS, where a program can be in front without a window. */
  focus?(options: { steal: boolean }): void

  on(event: 'second-instance', listener: () => void): unknown
  on(event: 'activate', listener: () => void): unknown
  /** Comes for each window of the program. */
  on(
    event: 'browser-window-focus',
    listener: (event: unknown, window: BrowserWindow | SiteWindow) => void,
  ): unknown
  /** Whoever prevents it quits later instead, so it may come more than once. */
  on(
    event: 'before-quit',
    listener: (event: Preventable & { readonly defaultPrevented: boolean }) => void,
  ): unknown
  on(
    event: 'render-process-gone',
    listener: (event: unknown, page: WebContents, details: ProcessGone) => void,
  ): unknown
  on(
    event: 'child-process-gone',
    listener: (event: unknown, details: ProcessGone & { type: string; name?: string }) => void,
  ): unknown
}
export type ProcessGone = { reason: string; exitCode: number }

export interface RequestRegistry {
  handle(channel: string, answer: RequestHandler): void
}
export type RequestHandler = (event: { sender: WebContents }, argument: unknown) => unknown

/** Encrypts with a key that the system keeps for its user. */
export interface SafeStorage {
  isEncryptionAvailable(): boolean
  /** Asked on Linux only, where "basic_text" stands for plain text. */
  getSelectedStorageBackend(): string
  /** Fails while the user has yet to unlock their secrets. */
  encryptString(text: string): Buffer
  decryptString(encrypted: Buffer): string
  /** Whether the user has yet to unlock their secrets. Exists where they can do so while the program runs. */
  isLocked?(): boolean
  /** Asks the user to unlock their secrets, and fails if they do not. The program goes on until they answer. */
  unlock?(): Promise<void>
}

/** Installs only what its own checks of digest and signature have passed. */
export interface Updater {
  /** Settles once the feed was read. A newer build then downloads by itself. */
  checkForUpdates(): Promise<UpdateCheck>
  /** Looks for an update, and has the system tell the user once it is downloaded. */
  checkForUpdatesAndNotify(): Promise<UpdateCheck>
  quitAndInstall(silent: boolean, relaunch: boolean): void
  on(event: 'error', listener: (error: Error) => void): unknown
  on(event: 'update-available', listener: (info: { version: string }) => void): unknown
  on(event: 'update-not-available', listener: () => void): unknown
  on(event: 'update-downloaded', listener: (info: { version?: string }) => void): unknown
}
type UpdateCheck = { downloadPromise?: Promise<unknown> | null } | null
