import { isWebAddress } from '../../shared/address'
import type { OpenPageBehind } from '../shell/openPageBehind'
import { type Debug, summarizeError } from '../state/debugLog'
import type { Settings } from '../state/settings/settings'

type Dependencies = {
  settings: Pick<Settings, 'takeWelcomePage'>
  openPageBehind: OpenPageBehind
  debug: Debug
}
export type WelcomePage = ReturnType<typeof createWelcomePage>

/**
 * Lets the service recognise the account in the user's browser, by a page that opens once and that nobody has to read.
 */
export const createWelcomePage = ({ settings, openPageBehind, debug }: Dependencies) => ({
  open: async (address?: string, email?: string) => {
    try {
      if (!address || !isWebAddress(address) || !settings.takeWelcomePage(email)) return
      await openPageBehind(address, 'velmoAuth.welcomeOpened')
    } catch (error) {
      debug('velmoAuth.welcomeFailed', summarizeError(error))
    }
  },
})
