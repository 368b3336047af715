import type { Image, Monitor } from 'node-screenshots'
import type { Screenshots } from '../desktop'

type SeenMonitor = Pick<Monitor, 'id' | 'name' | 'x' | 'y' | 'width' | 'height'> & {
  captureImage(): Promise<Pick<Image, 'toPng'>>
}

type Dependencies = { listMonitors: () => Promise<SeenMonitor[]> }

/** Captures the monitors that the system lists. */
export const createMonitorCapture = ({
  listMonitors,
}: Dependencies): Pick<Screenshots, 'listDisplays' | 'capture'> => ({
  listDisplays: async () =>
    (await listMonitors()).map((monitor) => ({
      name: nameOf(monitor),
      left: monitor.x(),
      top: monitor.y(),
      width: monitor.width(),
      height: monitor.height(),
    })),
  capture: async (displayName) => {
    const monitor = (await listMonitors()).find((monitor) => nameOf(monitor) === displayName)
    if (!monitor) throw new Error(`The display ${displayName} is gone.`)
    return (await monitor.captureImage()).toPng()
  },
})

/** Two monitors of one model differ only in their number. */
const nameOf = (monitor: SeenMonitor) => `${monitor.name()} ${monitor.id()}`
