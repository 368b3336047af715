import { readChildren } from '../xlib/children'
import { readGeometry } from '../xlib/geometry'
import { perXDisplay, type XDisplay } from '../xlib/xDisplay'

const isKWin = perXDisplay(({ root, readProperty }) => {
  const [manager = 0] = readProperty(root, '_NET_SUPPORTING_WM_CHECK')
  return Buffer.from(readProperty(manager, '_NET_WM_NAME')).toString() === 'KWin'
})

/**
 * How much of a window's upper part is a title bar that KDE draws only on the screen. What the window itself has there is
 * older, and may be a piece of our own.
 */
export const unknownHeight = (xDisplay: XDisplay, id: number) => {
  const [inner] = isKWin() ? readChildren(xDisplay, id) : []
  return inner ? (readGeometry(xDisplay, inner)?.y ?? 0) : 0
}
