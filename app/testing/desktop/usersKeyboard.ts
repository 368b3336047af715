import koffi from 'koffi'
import { CORE_KEYBOARD } from '../../main/platform/linux/xlib/keyboardState'
import { getXDisplay } from '../../main/platform/linux/xlib/xDisplay'

const openDevice = koffi.load('libXi.so.6').func('void* XOpenDevice(void*, ulong)')
const postFromDevice = koffi
  .load('libXtst.so.6')
  .func('int XTestFakeDeviceKeyEvent(void*, void*, uint, int, void*, int, ulong)')
const switchControls = koffi
  .load('libX11.so.6')
  .func('int XkbChangeEnabledControls(void*, uint, uint, uint)')

/** The user's keyboard on a test's display comes after the devices that the X server has for itself. */
const KEYBOARD = 7

/** Presses or releases a key of the user's keyboard. Programs type with another one. */
export const toggleUsersKey = (code: number, direction: 'down' | 'up') => {
  const { display, sync } = getXDisplay()
  const isDown = direction === 'down' ? 1 : 0
  postFromDevice(display, openDevice(display, KEYBOARD), code, isDown, null, 0, 0)
  sync()
}

const AIDS = { slow: 2, bounce: 4, sticky: 8 }

/** Switches one of the system's aids for typing on, or all of them off. */
export const switchTypingAid = (aid?: keyof typeof AIDS) => {
  const { display, sync } = getXDisplay()
  const all = AIDS.slow | AIDS.bounce | AIDS.sticky
  switchControls(display, CORE_KEYBOARD, all, aid ? AIDS[aid] : 0)
  sync()
}
