import type { EventEmitter } from 'node:events'
import type { OpenWindow } from '../chromium/displayedBrowser'
import { watchNavigation } from './navigation'
import { installPageScripts, type PageScript } from './pageScripts'

type Options = Pick<OpenWindow, 'page'> & {
  /** What the window is called until the site gives it another name. */
  title: string
  /** Is told of what becomes of the page. */
  events: EventEmitter
  openOutside: (address: string) => void
  /** Path of the script that hides the browser from the user, frames included. */
  guard: string
  scripts: PageScript[]
}

/** A page that shows a site, and gets nothing of the program's. */
export const openSitePage = async (options: Options) => {
  const { page, title, events, openOutside, scripts } = options
  const { session, mainFrame, onFrame } = page
  const guard: PageScript = {
    path: options.guard,
    gives: 'openOutside',
    receive: openOutside,
    isHeardInFrames: true,
  }
  let hasDialog = false

  // The empty page that a window opens on shows the window's number.
  await session.ask('Page.navigate', { url: 'about:blank' })
  const name = `document.title = ${JSON.stringify(title)}`
  await session.ask('Runtime.evaluate', { expression: name })

  const { load, getURL } = watchNavigation({ session, mainFrame, events })
  session.on('Page.javascriptDialogOpening', () => {
    hasDialog = true
  })
  session.on('Page.javascriptDialogClosed', () => {
    hasDialog = false
  })
  // What the guard cannot keep from it, such as a form that is sent to a window of its own.
  session.on('Page.windowOpen', ({ url }) => openOutside(url))
  onFrame((frame) => {
    frame.tell('Page.enable')
    frame.on('Page.windowOpen', ({ url }) => openOutside(url))
    // A frame may go again before it has its script.
    installPageScripts({ session: frame, scripts: [guard] }).catch(() => {})
  })
  await Promise.all([
    session.ask('Fetch.enable', { patterns: [{ urlPattern: '*', resourceType: 'Document' }] }),
    session.ask('Network.enable', {}),
    session.ask('Page.enable'),
    installPageScripts({ session, mainFrame, scripts: [guard, ...scripts] }),
  ])

  const evaluate = async (expression: string): Promise<unknown> => {
    const question = { expression, userGesture: true, awaitPromise: true, returnByValue: true }
    const { result, exceptionDetails } = await session.ask('Runtime.evaluate', question)
    if (exceptionDetails) throw new Error(`The page's script failed: ${exceptionDetails.text}`)
    return result.value
  }
  const pressEscape = () => {
    const key = { key: 'Escape', code: 'Escape', windowsVirtualKeyCode: 27 }
    session.tell('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...key })
    session.tell('Input.dispatchKeyEvent', { type: 'keyUp', ...key })
  }
  return {
    load,
    getURL,
    evaluate,
    pressEscape,
    /** One that the page has asked, such as whether to leave it. */
    hasDialog: () => hasDialog,
    dismissDialog: () => session.tell('Page.handleJavaScriptDialog', { accept: false }),
  }
}
