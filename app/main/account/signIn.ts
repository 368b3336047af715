import type { SiteWindow } from '../platform/siteWindows'
import type { Debug } from '../state/debugLog'
import type { Settings } from '../state/settings/settings'
import type { AccountTurns } from './accountTurns'
import { CANCELLED, type CodeExchange } from './codeExchange'
import { serviceBase } from './serviceCall'
import type { AccountWindows } from './windows/accountWindows'
import { isDesktopDoneUrl, siteAddress } from './windows/siteAddresses'
import { onDeparture } from './windows/siteNavigation'

type Dependencies = {
  settings: Pick<Settings, 'getNonSecret'>
  windows: Pick<AccountWindows, 'openOnce' | 'open'>
  turns: Pick<AccountTurns, 'inOrder' | 'asOfNow'>
  exchangeCode: CodeExchange
  debug?: Debug
}

/** Has the user sign in on the service's site, in a window that closes by itself. */
export const createSignIn = ({ settings, windows, turns, exchangeCode, debug }: Dependencies) => {
  const signIn = async (signUp: boolean) => {
    // A sign-out that is under way would close the window.
    await turns.inOrder(async () => {})
    const change = turns.asOfNow()
    const base = serviceBase(settings)
    const { darkMode } = settings.getNonSecret()
    const path = signUp ? '/account/sign-up' : '/account/sign-in'
    const window = windows.open('sign-in', {
      address: siteAddress({ base, path, query: { desktop: '1' }, darkMode }),
      title: 'Sign in to VelmoLink',
      width: 500,
      height: 680,
      modal: true,
    })
    debug?.('velmoAuth.signInOpen', { base })
    return (await endsWithCode(window, base)) ? exchangeCode(base, change) : CANCELLED
  }
  return ({ signUp = false } = {}) => windows.openOnce('sign-in', () => signIn(signUp))
}

/** Settles once the user has signed in, and then closes the window, or has closed it. */
const endsWithCode = (window: SiteWindow, base: string) =>
  new Promise<boolean>((resolve) => {
    const take = (address: string, cancel = () => {}) => {
      if (!isDesktopDoneUrl(address, base) || window.isDestroyed()) return
      cancel()
      // Before the window is gone, which otherwise means that the user has given up.
      resolve(true)
      window.destroy()
    }
    onDeparture(window, take)
    window.webContents.on('did-navigate', (_event, address) => take(address))
    window.on('closed', () => resolve(false))
  })
