import { IPC } from '../../shared/ipc'
import { type Debug, summarizeError } from '../state/debugLog'
import type { Settings } from '../state/settings/settings'
import type { PageBridge } from './pageBridge'

type Dependencies = {
  settings: Pick<Settings, 'getNonSecret' | 'setAll'>
  pages: Pick<PageBridge, 'tell'>
  setDarkModeChecked: (checked: boolean) => void
  debug: Debug
}

/** Light or dark, as the user has set it. */
export const createTheme = ({ settings, pages, setDarkModeChecked, debug }: Dependencies) => {
  const isDark = () => settings.getNonSecret().darkMode

  /** Brings all that is open in line with the setting. */
  const broadcastTheme = () => {
    const darkMode = isDark()
    pages.tell(IPC.Events.Theme, { darkMode })
    setDarkModeChecked(darkMode)
  }
  const setDarkMode = async (darkMode: boolean) => {
    try {
      await settings.setAll({ darkMode })
    } catch (error) {
      debug('theme.unsaved', summarizeError(error))
    }
    // The windows are told after a failure, too: the menu's check mark has changed with the click.
    broadcastTheme()
  }
  return { isDark, broadcastTheme, setDarkMode }
}
