import type { BrowserWindow } from './browserWindows'
import type { NativeImage } from './desktop'

/** The application menu, the tray icon and message boxes, in Electron's shapes. */

export interface Menus {
  buildFromTemplate(template: MenuItemOptions[]): Menu
  setApplicationMenu(menu: Menu | null): void
  getApplicationMenu(): Menu | null
}
export interface Menu {
  /** What is written to the item shows at once. */
  getMenuItemById(id: string): MenuItem | null
}
export type MenuItem = { enabled: boolean; checked: boolean }
export type MenuItemOptions = {
  id?: string
  label?: string
  /** Written like "CmdOrCtrl+N". */
  accelerator?: string
  /** False only shows the accelerator. */
  registerAccelerator?: boolean
  type?: 'checkbox' | 'separator'
  checked?: boolean
  enabled?: boolean
  /** What the system or the page does itself when the item is chosen. */
  role?: MenuRole
  /** Called once a check box has changed. */
  click?: (item: MenuItem) => void
  submenu?: Omit<MenuItemOptions, 'submenu'>[]
}
export type MenuRole =
  | 'appMenu'
  | 'windowMenu'
  | 'close'
  | 'undo'
  | 'redo'
  | 'cut'
  | 'copy'
  | 'paste'
  | 'selectAll'
  | 'resetZoom'
  | 'zoomIn'
  | 'zoomOut'
  | 'toggleDevTools'

export interface Tray {
  setImage(image: NativeImage): void
  setToolTip(text: string): void
  /** Without a menu, none opens. */
  setContextMenu(menu: Menu | null): void
  on(event: 'click', listener: () => void): unknown
  /** Exists only where a desktop may have no place for the icon. */
  isShown?(): boolean
  destroy(): void
}

export interface Dialog {
  /** The program goes on meanwhile. A box that is dismissed answers `cancelId`. */
  showMessageBox(window: BoxParent, options: MessageBoxOptions): Promise<{ response: number }>
  showMessageBox(options: MessageBoxOptions): Promise<{ response: number }>
}
export type BoxParent = Pick<BrowserWindow, 'isMinimized' | 'getNativeWindowHandle'>
export type MessageBoxOptions = {
  type: 'info' | 'warning' | 'error' | 'question'
  title: string
  message: string
  detail?: string
  buttons?: string[]
  defaultId?: number
  cancelId?: number
  noLink?: boolean
}
