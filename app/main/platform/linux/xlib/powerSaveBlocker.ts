import koffi from 'koffi'
import type { PowerSaveBlocker } from '../../powerMonitor'
import { getXDisplay } from './xDisplay'

const suspend = koffi.load('libXss.so.1').func('void XScreenSaverSuspend(void*, int)')

const setSuspended = (isSuspended: boolean) => {
  const { display, sync } = getXDisplay()
  suspend(display, isSuspended ? 1 : 0)
  sync()
}

/** The X server counts the holds itself, and drops them when the program ends, however that ends. */
export const powerSaveBlocker: PowerSaveBlocker = {
  start: () => {
    setSuspended(true)
    return 0
  },
  stop: () => setSuspended(false),
}
