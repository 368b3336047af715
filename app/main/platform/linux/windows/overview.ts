import { setTimeout as sleep } from 'node:timers/promises'
import { askBus, askProperty } from '../askBus'

const POLL_MS = 50
/** Two seconds. GNOME takes a third of one, and more on a busy computer. */
const MOST_LOOKS = 40

const SHELL = { bus: 'session', service: 'org.gnome.Shell', path: '/org/gnome/Shell' } as const
/** Whether GNOME shows its overview, as after the Super key. It then brings back no minimized window. */
export const isOverviewOpen = () =>
  askProperty(SHELL, SHELL.service, 'OverviewActive').includes('true')

/** Settles once the overview has gone. Escape would first clear what was typed there. */
export const closeOverview = async () => {
  const method = 'org.freedesktop.DBus.Properties.Set'
  askBus({ ...SHELL, method }, `('${SHELL.service}', 'OverviewActive', <false>)`)
  for (let looks = 0; looks < MOST_LOOKS && isOverviewOpen(); looks++) await sleep(POLL_MS)
}
