import koffi from 'koffi'
import { getXDisplay } from './xDisplay'
import { getSyntheticDevices, listUsersKeyboards, postButton, postKeys } from './xtest'

const xi = koffi.load('libXi.so.6')
const openDevice = xi.func('void* XOpenDevice(void*, ulong)')
const closeDevice = xi.func('int XCloseDevice(void*, void*)')
const queryState = xi.func('void* XQueryDeviceState(void*, void*)')
const freeState = xi.func('void XFreeDeviceState(void*)')

const STATE = koffi.struct({ device: 'ulong', count: 'int', parts: 'void*' })
const HELD_BYTES = 32
/** The first part of either device's state: a bit for each of its keys or buttons. */
const PART = koffi.struct({
  kind: 'uint8_t',
  length: 'uint8_t',
  count: 'int16_t',
  held: koffi.array('uint8_t', HELD_BYTES),
})

/** The codes of what programs press. What the user presses is not among them. */
export const listHeldInput = () => {
  const { keyboard, pointer } = getSyntheticDevices()
  return { keys: readHeld(keyboard), buttons: readHeld(pointer) }
}

/** The codes of the keys that the user holds. */
export const listUsersKeys = () => listUsersKeyboards().flatMap(({ id }) => readHeld(id))

/** The codes of all keys that are down, whoever presses them. */
export const listKeysDown = () => [...listUsersKeys(), ...listHeldInput().keys]

/** Lets go of what a program still pressed when it was killed. */
export const releaseHeldInput = () => {
  const { keys, buttons } = listHeldInput()
  postKeys(keys.map((code) => [code, 'up']))
  for (const code of buttons) postButton(code, 'up')
}

const readHeld = (id: number) => {
  const { display } = getXDisplay()
  const device: unknown = openDevice(display, id)
  const state: unknown = device && queryState(display, device)
  // The device has just been unplugged.
  if (!state) return []
  const { held }: { held: ArrayLike<number> } = koffi.decode(koffi.decode(state, STATE).parts, PART)
  freeState(state)
  closeDevice(display, device)
  const isHeld = (code: number) => ((held[code >> 3] ?? 0) >> (code & 7)) & 1
  return Array.from({ length: HELD_BYTES * 8 }, (_, code) => code).filter(isHeld)
}
