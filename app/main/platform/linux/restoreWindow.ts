import type { Page } from './chromium/pages'
import type { NativeWindow } from './x11/nativeWindow'

type View = { page: Pick<Page, 'session'>; native: Pick<NativeWindow, 'show' | 'focus'> }

/** Brings a minimized window back, with the keyboard. */
export const restoreWindow = async ({ page, native }: View) => {
  native.show()
  await native.focus()
  // Under some window managers its page would otherwise get no keys any more. Others would take the
  // user to the window's workspace, had it not been moved by now.
  page.session.tell('Page.bringToFront')
}
