import type { EventEmitter } from 'node:events'
import type { Page } from '../chromium/pages'
import { watchNavigation } from './navigation'
import { installPageScripts, type PageScript } from './pageScripts'

type Options = {
  page: Page
  /** What the window is called until the site gives it another name. */
  title: string
  /** Emits what becomes of the page. */
  events: EventEmitter
  openOutside: (address: string) => void
  guardScriptPath: string
  moreScripts: PageScript[]
}

/** A slow site would otherwise leave its user before an empty window. */
const SAY_LOADING = `
  document.body.textContent = 'Loading…'
  document.body.style = 'margin: 40px; text-align: center; font: 15px system-ui; color: #596764'`

/** A page that shows a site, and gets nothing of the program's. */
export const openSitePage = async ({
  page: { session, mainFrame, onFrame },
  title,
  events,
  openOutside,
  guardScriptPath,
  moreScripts,
}: Options) => {
  const guard: PageScript = {
    path: guardScriptPath,
    gives: 'openOutside',
    receive: openOutside,
    isHeardInFrames: true,
  }
  let hasDialog = false

  // The page that a window opens on shows the window's number as its name.
  await session.ask('Page.navigate', { url: 'about:blank' })
  const expression = `document.title = ${JSON.stringify(title)}; ${SAY_LOADING}`
  await session.ask('Runtime.evaluate', { expression })

  const { load, getURL } = watchNavigation({ session, mainFrame, events })
  // A mouse has a button for going back, and before the site there was an empty page.
  events.once('did-finish-load', () => session.tell('Page.resetNavigationHistory'))
  session.on('Page.javascriptDialogOpening', () => {
    hasDialog = true
  })
  session.on('Page.javascriptDialogClosed', () => {
    hasDialog = false
  })
  // The guard cannot stop everything that opens a window, such as a form that is sent to one.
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
    installPageScripts({ session, mainFrame, scripts: [guard, ...moreScripts] }),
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
    /** Whether a question of the page is open, such as whether to leave it. */
    hasDialog: () => hasDialog,
    dismissDialog: () => session.tell('Page.handleJavaScriptDialog', { accept: false }),
  }
}
