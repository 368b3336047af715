import { desktopCapturer } from 'electron'
import type { Screenshots } from '../desktop'

const listMonitors = async () => (await import('node-screenshots')).Monitor.all()

export const screenshots: Screenshots = {
  listDisplays: async () =>
    (await listMonitors()).map((monitor) => ({
      name: monitor.name(),
      left: monitor.x(),
      top: monitor.y(),
      width: monitor.width(),
      height: monitor.height(),
    })),
  capture: async (displayName) => {
    const monitor = (await listMonitors()).find((monitor) => monitor.name() === displayName)
    if (!monitor) throw new Error(`The display ${displayName} is gone.`)
    return (await monitor.captureImage()).toPng()
  },
  thumbnail: async ({ id }, thumbnailSize) => {
    const sources = await desktopCapturer.getSources({ types: ['screen'], thumbnailSize })
    const source = sources.find(({ display_id }) => display_id === String(id)) ?? sources[0]
    return source && !source.thumbnail.isEmpty() ? source.thumbnail.toBitmap() : null
  },
}
