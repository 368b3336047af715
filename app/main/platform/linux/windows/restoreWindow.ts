import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from '../chromium/pages'
import type { NativeWindow } from '../x11/nativeWindow'

/** Time for Chromium to give its page the keys. */
const AGAIN_MS = 50
/** Something of Chromium's own may keep the keys for itself. */
const MOST_TRIES = 20

type PageView = { page: Pick<Page, 'session'> }
type View = PageView & {
  native: Pick<
    NativeWindow,
    'show' | 'focus' | 'renewFocus' | 'hasFocus' | 'onReturn' | 'returnAgain'
  >
}

/** The focus often comes before Chromium knows that the window is back, and then the page would get no keys. */
const giveKeys = ({ page }: PageView) => page.session.tell('Page.bringToFront')

const hasKeys = async ({ page }: PageView) => {
  const question = { expression: 'document.hasFocus()' }
  const { result } = await page.session.ask('Runtime.evaluate', question)
  return result.value
}

/** Brings a minimized window back, with the keyboard. */
export const restoreWindow = async (view: View) => {
  view.native.show()
  await view.native.focus()
  // Some window managers would take the user to the window's workspace, had it not been moved by now.
  giveKeys(view)
}

/** Gives the keyboard also to a window that its user brings back, and to a new one. */
export const followReturns = (view: View) => {
  let isNew = true
  const insist = async () => {
    for (let tries = 0; tries < MOST_TRIES; tries++) {
      // To insist would take the focus from a user who has gone on to another window.
      if (!(await view.native.hasFocus())) break
      giveKeys(view)
      await sleep(AGAIN_MS)
      if (!(await hasKeys(view))) continue
      // Chromium tells screen readers of no focus that came before it knew that the window is back.
      if (!isNew) await view.native.renewFocus()
      isNew = false
      return
    }
    view.native.returnAgain()
  }
  view.native.onReturn(() => {
    // A browser that ends meanwhile has no page left.
    insist().catch(() => {})
  })
}
