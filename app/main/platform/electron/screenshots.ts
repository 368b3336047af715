import { desktopCapturer } from 'electron'
import type { Screenshots } from '../desktop'
import { createMonitorCapture } from './monitorCapture'

export const screenshots: Screenshots = {
  ...createMonitorCapture({
    listMonitors: async () => (await import('node-screenshots')).Monitor.all(),
  }),
  thumbnail: async ({ id }, thumbnailSize) => {
    const sources = await desktopCapturer.getSources({ types: ['screen'], thumbnailSize })
    const source = sources.find(({ display_id }) => display_id === String(id)) ?? sources[0]
    return source && !source.thumbnail.isEmpty() ? source.thumbnail.toBitmap() : null
  },
}
