import type { XServer } from './xServer'

// Flags of the hints that Motif had for its window manager, and what they speak of.
const FUNCTIONS = 1
const DECORATIONS = 2
const RESIZE = 2
const MOVE = 4
const CLOSE = 32
const ALL = 1

type Dependencies = { xServer: XServer; id: number }

/** Tells the window manager how a window relates to others, which it has to know before the window is first shown. */
export const createDialogHints = ({ xServer: { atoms, writeNumbers }, id }: Dependencies) => ({
  /** The window can be neither minimized nor maximized. */
  keepSize: () => {
    const hints = [FUNCTIONS | DECORATIONS, RESIZE | MOVE | CLOSE, ALL, 0, 0]
    writeNumbers(id, '_MOTIF_WM_HINTS', hints)
  },
  /** The window stays above its parent, which is out of use meanwhile. */
  belongTo: (parent: number) => {
    writeNumbers(id, 'WM_TRANSIENT_FOR', [parent], 'WINDOW')
    writeNumbers(id, '_NET_WM_WINDOW_TYPE', [atoms._NET_WM_WINDOW_TYPE_DIALOG], 'ATOM')
    writeNumbers(id, '_NET_WM_STATE', [atoms._NET_WM_STATE_MODAL], 'ATOM')
  },
})
