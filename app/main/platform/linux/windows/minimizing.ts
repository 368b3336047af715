import { setTimeout as sleep } from 'node:timers/promises'
import type { ProgramPage } from '../page/programPage'
import type { NativeWindow } from '../x11/nativeWindow'
import { whenKeysUp } from './userElsewhere'

/** A page that is busy answers later. By then a run would long have looked at the screen. */
const LONGEST_SETTLE_MS = 500
const MINIMIZED_MS = 200
/** Some window managers minimize nothing. */
const MOST_TRIES = 5

type View = {
  content: Pick<ProgramPage, 'closeSettled'>
  native: Pick<NativeWindow, 'minimize' | 'look'>
}

type Dependencies = { getView: () => View | undefined }

/** Minimizes a window again when Chromium brings it back, as it may do just after a refused close. */
export const createMinimizing = ({ getView }: Dependencies) => {
  let isWanted = false

  const insist = async () => {
    await whenKeysUp()
    for (let tries = 0; tries < MOST_TRIES && isWanted; tries++) {
      getView()?.native.minimize()
      await sleep(MINIMIZED_MS)
      isWanted &&= !getView()?.native.look().isMinimized
    }
  }
  return {
    start: () => {
      isWanted = true
      const settled = getView()?.content.closeSettled()
      // A browser that ends meanwhile has no window left.
      if (settled) Promise.race([settled, sleep(LONGEST_SETTLE_MS)]).then(insist, () => {})
    },
    /** To be called when the window is to be seen again. */
    stop: () => {
      isWanted = false
    },
  }
}
