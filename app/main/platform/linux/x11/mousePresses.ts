import type { XServer } from './xServer'

/** Sees each press of a mouse button, also those that the window manager keeps to itself. */
export const watchMousePresses = ({ X, root }: Pick<XServer, 'X' | 'root'>) => {
  let lastPressAt = Number.NEGATIVE_INFINITY
  X.on('event', ({ name }) => {
    if (name === 'XIRawButtonPress') lastPressAt = performance.now()
  })
  X.require('xinput', (error, input) => {
    if (!error) input.XISelectEvents(root, { deviceId: 1, mask: ['RawButtonPress'] })
    return true
  })
  return { wasMousePressed: (withinMs: number) => performance.now() - lastPressAt <= withinMs }
}
