import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from '../chromium/pages'
import type { NativeWindow } from '../x11/nativeWindow'

/** Time for Chromium to give its page the keys. */
const AGAIN_MS = 50
/** Something of Chromium's own may keep the keys for itself. */
const MOST_TRIES = 20

type View = {
  page: Pick<Page, 'session'>
  native: Pick<NativeWindow, 'renewFocus' | 'onReturn' | 'returnAgain'>
}

const hasKeys = async ({ page }: View) => {
  const question = { expression: 'document.hasFocus()' }
  const { result } = await page.session.ask('Runtime.evaluate', question)
  return result.value
}

/**
 * Gives the keys to the page of a new window, and of one that comes back: the focus often comes before Chromium knows
 * that the window is there.
 */
export const followReturns = (view: View) => {
  let isNew = true
  const insist = async () => {
    for (let tries = 0; tries < MOST_TRIES; tries++) {
      if (!(await view.native.renewFocus())) break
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
