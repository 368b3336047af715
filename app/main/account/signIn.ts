import type { SiteWindow } from '../platform/siteWindows'
import type { Debug } from '../state/debugLog'
import { LOCAL_SITE, type Settings } from '../state/settings/settings'
import type { AccountChanges } from './accountChanges'
import { CANCELLED, type CodeExchange } from './codeExchange'
import { isOtherServer, PORT_TAKEN } from './localService'
import { failed, serviceBase } from './serviceCall'
import type { AccountWindows } from './windows/accountWindows'
import { isDesktopDoneUrl, siteAddress } from './windows/siteAddresses'
import { onDeparture } from './windows/siteNavigation'

type Dependencies = {
  settings: Pick<Settings, 'getNonSecret'>
  windows: Pick<AccountWindows, 'openOnce' | 'open'>
  changes: AccountChanges
  exchangeCode: CodeExchange
  debug: Debug
}

/** Has the user sign in on the service's site, in a window that closes by itself. */
export const createSignIn = ({ settings, windows, changes, exchangeCode, debug }: Dependencies) => {
  const signIn = async (signUp: boolean) => {
    // A sign-out that is under way would close the window.
    await changes.inOrder(async () => {})
    const change = changes.asOfNow()
    const base = serviceBase(settings.getNonSecret())
    if (base === LOCAL_SITE && (await isOtherServer(base))) return failed(PORT_TAKEN)
    const { darkMode } = settings.getNonSecret()
    const path = signUp ? '/account/sign-up' : '/account/sign-in'
    const window = windows.open('sign-in', {
      address: siteAddress({ base, path, query: { desktop: '1' }, darkMode }),
      title: 'Sign in to VelmoLink',
      width: 500,
      height: 680,
      modal: true,
    })
    debug('velmoAuth.signInOpen', { base })
    return (await endsWithCode(window, base)) ? exchangeCode(base, change) : CANCELLED
  }
  return ({ signUp = false } = {}) => windows.openOnce('sign-in', () => signIn(signUp))
}

/** Answers true once the user has signed in, and closes the window. False when they have closed it. */
const endsWithCode = (window: SiteWindow, base: string) =>
  new Promise<boolean>((resolve) => {
    const take = (address: string, cancel = () => {}) => {
      if (!isDesktopDoneUrl(address, base) || window.isDestroyed()) return
      cancel()
      // A window that closes first means that the user has given up.
      resolve(true)
      window.destroy()
    }
    onDeparture(window, take)
    window.webContents.on('did-navigate', (_event, address) => take(address))
    window.on('closed', () => resolve(false))
  })
