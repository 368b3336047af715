import type { Rectangle } from '../../desktop'
import { readChildren } from '../xlib/children'
import { readGeometry } from '../xlib/geometry'
import { frameOf } from '../xlib/windowList'
import type { XDisplay } from '../xlib/xDisplay'

/**
 * The part that is seen of the frame that a window manager has put around a window. Those of GNOME and MATE make it larger
 * by edges that only take the mouse, and keep them off the screen. Undefined for what is no frame.
 */
export const readSeenPart = (xDisplay: XDisplay, frame: number): Rectangle | undefined => {
  const isFramed = (id: number) => xDisplay.readProperty(id, '_NET_FRAME_EXTENTS').length > 0
  const window = readChildren(xDisplay, frame).find(isFramed)
  const bounds = window && readGeometry(xDisplay, window)
  return bounds ? frameOf(xDisplay, window, bounds) : undefined
}
