import type { MenuItemOptions, MenuRole } from '../../menus'
import type { ZoomChange } from '../page/zoom'

/** What the standard items act on: the window in which one was chosen. */
export type MenuWindow = {
  close(): unknown
  /** Acts on the field that has the focus. */
  edit(command: EditCommand): void
  zoom(change: ZoomChange): void
  toggleDevTools(): void
}
export type EditCommand = 'undo' | 'redo' | 'cut' | 'copy' | 'paste' | 'selectAll'

type StandardItem = Pick<MenuItemOptions, 'label' | 'accelerator' | 'registerAccelerator'> & {
  act: (window: MenuWindow) => void
}

const edit = (command: EditCommand, label: string, accelerator: string): StandardItem => ({
  label,
  accelerator,
  // The browser knows these keys itself.
  registerAccelerator: false,
  act: (window) => window.edit(command),
})
const zoom = (change: ZoomChange, label: string, accelerator: string): StandardItem => ({
  label,
  accelerator,
  act: (window) => window.zoom(change),
})
/** What the standard items of menus do. Those that only macOS has are missing. */
export const STANDARD_ITEMS: Partial<Record<MenuRole, StandardItem>> = {
  close: { label: 'Close', accelerator: 'CmdOrCtrl+W', act: (window) => window.close() },
  undo: edit('undo', 'Undo', 'CmdOrCtrl+Z'),
  redo: edit('redo', 'Redo', 'CmdOrCtrl+Shift+Z'),
  cut: edit('cut', 'Cut', 'CmdOrCtrl+X'),
  copy: edit('copy', 'Copy', 'CmdOrCtrl+C'),
  paste: edit('paste', 'Paste', 'CmdOrCtrl+V'),
  selectAll: edit('selectAll', 'Select All', 'CmdOrCtrl+A'),
  resetZoom: zoom('reset', 'Actual Size', 'CmdOrCtrl+0'),
  zoomIn: zoom('in', 'Zoom In', 'CmdOrCtrl+Plus'),
  zoomOut: zoom('out', 'Zoom Out', 'CmdOrCtrl+-'),
  toggleDevTools: {
    label: 'Toggle Developer Tools',
    accelerator: 'CmdOrCtrl+Shift+I',
    act: (window) => window.toggleDevTools(),
  },
}
