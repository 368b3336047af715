import type { Navigation, SiteWindow } from '../../platform/siteWindows'

type Departure = (address: string, cancel: () => void) => void

/** Hears each address that a page sets out for, by itself or redirected, while that can still be cancelled. */
export const onDeparture = ({ webContents }: SiteWindow, listener: Departure) => {
  const hear = (event: Navigation, address: string) =>
    listener(event.url || address, () => event.preventDefault())
  webContents.on('will-navigate', hear)
  webContents.on('will-redirect', hear)
}
