import type { SystemWindow } from '../../main/platform/desktop'
import { OVERLAY_TITLE } from '../../main/platform/overlayWindows'

export const SIZE = { width: 1280, height: 800 }
export const AREA = { x: 0, y: 0, ...SIZE }

export type Window = {
  title: string
  isOwn: boolean
  isShown: boolean
  text: string
}
export type Windows = ReturnType<typeof createWindows>

/** The windows on the desktop of a history. The first one is a program of the user, in which they write. */
export const createWindows = () => {
  /** Front to back. */
  let windows: Window[] = [{ title: 'Notes', isOwn: false, isShown: true, text: '' }]
  const shown = () => windows.filter(({ isShown }) => isShown)
  /** The window that has the keyboard, which the overlay never takes. */
  const inFront = () => shown().find(({ title }) => title !== OVERLAY_TITLE)
  const find = (title: string) => windows.find((window) => window.title === title)
  return {
    shown,
    inFront,
    find,
    textIn: (title: string) => find(title)?.text ?? '',
    /** Puts a text where the keyboard is. */
    type: (text: string) => {
      const window = inFront()
      if (window) window.text += text
    },
    /** Adds a window of the program, still hidden. */
    addOwn: (title: string) => {
      const window = { title, isOwn: true, isShown: false, text: '' }
      windows = [...windows, window]
      return window
    },
    raise: (window: Window) => {
      window.isShown = true
      windows = [window, ...windows.filter((other) => other !== window)]
    },
  }
}

/** A window as the system tells of it. */
export const describeWindow = ({ title, isOwn }: Window): SystemWindow => ({
  id: title.length,
  title,
  owner: { name: title, path: `/${title}`, processId: isOwn ? 1 : 2 },
  bounds: AREA,
})
