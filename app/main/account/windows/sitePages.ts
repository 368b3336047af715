import type { SiteWindow } from '../../platform/siteWindows'
import type { Settings } from '../../state/settings/settings'
import type { AccountChanges } from '../accountChanges'
import { serviceBase } from '../serviceCall'
import { type AccountPage, loadPage } from './accountWindow'
import type { AccountWindows } from './accountWindows'
import { openInBrowserScript } from './openInBrowserLink'
import type { WatchSession } from './sessionWatch'
import { siteAddress } from './siteAddresses'
import type { SiteSession } from './siteSession'

type Dependencies = {
  settings: Pick<Settings, 'getNonSecret'>
  windows: Pick<AccountWindows, 'openOnce' | 'open'>
  changes: Pick<AccountChanges, 'asOfNow'>
  siteSession: Pick<SiteSession, 'ensure' | 'keepUp'>
  watchSession: WatchSession
}
type SitePage = Omit<AccountPage, 'address'> & {
  purpose: string
  /** Any id in the path is percent-encoded. */
  path: string
  query?: Record<string, string>
  onOpened: (window: SiteWindow, base: string) => void
}
export type OpenSitePage = ReturnType<typeof createSitePageOpener>

/** Opens windows of the site in which the user is signed in already. */
export const createSitePageOpener =
  ({ settings, windows, changes, siteSession, watchSession }: Dependencies) =>
  ({ purpose, path, query, onOpened, ...look }: SitePage) =>
    windows.openOnce(purpose, async () => {
      const change = changes.asOfNow()
      const base = serviceBase(settings.getNonSecret())
      // The user sees it at once, however slow the service is.
      const window = windows.open(purpose, look)
      offerBrowser(window, base)
      onOpened(window, base)
      const closed = new Promise<void>((resolve) => window.on('closed', resolve))
      // Whoever closes a window that stays empty can open it again at once.
      await Promise.race([siteSession.ensure(base), closed])
      const isOpen = await change(async () => {
        if (window.isDestroyed()) return true
        const { darkMode } = settings.getNonSecret()
        const address = siteAddress({ base, path, query: { embed: '1', ...query }, darkMode })
        watchSession(window, { base, address })
        window.on('closed', siteSession.keepUp(base))
        loadPage(window, address)
        return true
      })
      if (!isOpen && !window.isDestroyed()) window.destroy()
      return isOpen ? ({ ok: true } as const) : ({ ok: false, signedOut: true } as const)
    })

const offerBrowser = ({ webContents }: SiteWindow, base: string) =>
  webContents.on('did-finish-load', () => {
    // Fails when the page has gone on meanwhile. The next one gets its own.
    webContents.executeJavaScript(openInBrowserScript(base)).catch(() => {})
  })
