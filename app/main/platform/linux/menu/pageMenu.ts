import type { DevToolsSession } from '../chromium/devTools'
import type { Evaluate, PageScript } from '../page/pageScripts'
import type { MenuMessage } from './injected/menuScript'
import type { LinuxMenu } from './menu'
import type { EditCommand, MenuWindow } from './standardItems'

/** Ample time for a message from the page. */
const ON_THE_WAY_MS = 50

type Dependencies = {
  session: DevToolsSession
  scriptPath: string
  getMenu: () => LinuxMenu | null
  wasMousePressed: (withinMs: number) => boolean
  window: Omit<MenuWindow, 'edit'>
  /** Hears whether Escape is for a word that is being composed. */
  onComposing?: (isComposing: boolean) => void
}

/** The main process's end of the application menu that a page draws. */
export const createPageMenu = ({
  session,
  scriptPath,
  getMenu,
  wasMousePressed,
  window,
  onComposing = () => {},
}: Dependencies) => {
  /** Reaches the script in the page, which is a new one after each load. */
  let evaluate: Evaluate = () => {}
  let isOpen = false

  const show = () => evaluate(`showMenu(${JSON.stringify(getMenu()?.lines ?? [])})`)
  const edit = (command: EditCommand) => {
    // The browser takes commands only together with a press. This one is of no key.
    session.tell('Input.dispatchKeyEvent', { type: 'rawKeyDown', commands: [command] })
    session.tell('Input.dispatchKeyEvent', { type: 'keyUp' })
  }
  /** Asynchronous, so that a command that fails does not hold up the browser's other messages. */
  const receive = async (text: string, evaluateThere: Evaluate) => {
    evaluate = evaluateThere
    const message: MenuMessage = JSON.parse(text)
    if (message === 'ready') {
      isOpen = false
      onComposing(false)
      show()
    } else if ('isOpen' in message) isOpen = message.isOpen
    else if ('isComposing' in message) onComposing(message.isComposing)
    else if ('chosen' in message) getMenu()?.choose(message.chosen, { ...window, edit })
    // Alt with the mouse is for the window manager, which moves the window or the like.
    else if (!wasMousePressed(message.altMs + ON_THE_WAY_MS)) evaluate('toggleMenu()')
  }
  const script: PageScript = { path: scriptPath, gives: 'toMenu', receive, world: 'menu' }
  return {
    script,
    show,
    isOpen: () => isOpen,
    ignoreSecondPress: () => evaluate('ignoreSecondPress()'),
  }
}
