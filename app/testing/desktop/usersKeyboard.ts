import koffi from 'koffi'
import { getXDisplay } from '../../main/platform/linux/xlib/xDisplay'

const openDevice = koffi.load('libXi.so.6').func('void* XOpenDevice(void*, ulong)')
const postFromDevice = koffi
  .load('libXtst.so.6')
  .func('int XTestFakeDeviceKeyEvent(void*, void*, uint, int, void*, int, ulong)')

/** The user's keyboard on a test's display comes after the devices that the X server has for itself. */
const KEYBOARD = 7

/** Presses or releases a key of the user's keyboard. Programs type with another one. */
export const toggleUsersKey = (code: number, direction: 'down' | 'up') => {
  const { display, sync } = getXDisplay()
  const isDown = direction === 'down' ? 1 : 0
  postFromDevice(display, openDevice(display, KEYBOARD), code, isDown, null, 0, 0)
  sync()
}
