import type { XServer } from './xServer'

// Flags of the hints that Motif had for its window manager, and what they speak of.
const FUNCTIONS = 1
const DECORATIONS = 2
const RESIZE = 2
const MOVE = 4
const CLOSE = 32
const ALL = 1

/** What a window is beside others, for the window manager. To be told before the window is first shown. */
export const createDialogHints = ({ atoms, writeNumbers }: XServer, id: number) => ({
  /** It can be neither minimized nor maximized. */
  keepSize: () => {
    const hints = [FUNCTIONS | DECORATIONS, RESIZE | MOVE | CLOSE, ALL, 0, 0]
    writeNumbers(id, '_MOTIF_WM_HINTS', hints)
  },
  /** It stays above the other, which has nothing to say meanwhile. */
  belongTo: (parent: number) => {
    writeNumbers(id, 'WM_TRANSIENT_FOR', [parent], 'WINDOW')
    writeNumbers(id, '_NET_WM_WINDOW_TYPE', [atoms._NET_WM_WINDOW_TYPE_DIALOG], 'ATOM')
    writeNumbers(id, '_NET_WM_STATE', [atoms._NET_WM_STATE_MODAL], 'ATOM')
  },
})
