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
  /** Such as "CmdOrCtrl+N". */
  accelerator?: string
  /** False only shows the accelerator. */
  registerAccelerator?: boolean
  type?: 'checkbox' | 'separator'
  checked?: boolean
  enabled?: boolean
  /** An item that the system or the page carries out itself. */
  role?: MenuRole
  /** A check box has changed by then. */
  click?: (item: MenuItem) => void
  /** One level, no menus in menus. */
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
  setContextMenu(menu: Menu): void
  on(event: 'click', listener: () => void): unknown
  /** Only where a desktop may have no place for the icon. */
  isShown?(): boolean
  destroy(): void
}

export interface Dialog {
  /** Never blocks the program. Dismissed, it answers `cancelId`. */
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
