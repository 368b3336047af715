import type { Page } from './chromium/pages'
import type { NativeWindow } from './x11/nativeWindow'

type View = {
  page: Pick<Page, 'session'>
  native: Pick<NativeWindow, 'show' | 'focus' | 'onReturn'>
}

/** Under some window managers the page of a window that was minimized would otherwise get no keys any more. */
const giveKeys = ({ page }: View) => page.session.tell('Page.bringToFront')

/** Brings a minimized window back, with the keyboard. */
export const restoreWindow = async (view: View) => {
  view.native.show()
  await view.native.focus()
  // Some window managers would take the user to the window's workspace, had it not been moved by now.
  giveKeys(view)
}

/** Gives the keyboard also to a window that its user brings back. */
export const followReturns = (view: View) => view.native.onReturn(() => giveKeys(view))
