import type { InputAction } from '../../input/inputAction'
import { resolveBrowser } from '../../windows/browsers'
import type { ActionCtx, Chat } from './actionCtx'
import type { ApprovedActionResult } from './result'
import { normalizeWebUrl, withoutQuery } from './webUrl'

const AFTER_OPENING_MS = 1500
/** A browser that has to start first takes several seconds. */
const OPEN_URL_BROWSER_WAIT_MS = 10_000

type OpenUrl = Extract<InputAction, { type: 'openUrl' }>

/** Opens web pages in the browser that the run works in, or else in the user's own. */
export const createOpenUrls = ({
  app,
  shell,
  windowManager,
  input,
  assertTurn,
  debug,
  platform,
}: ActionCtx) => {
  const findDefaultBrowser = async (address: string) => {
    const handler =
      platform === 'win32'
        ? await app.getApplicationInfoForProtocol?.(address).catch(() => null)
        : null
    const waitMs = OPEN_URL_BROWSER_WAIT_MS
    return windowManager.detectOpenBrowser({ waitMs, handlerPath: handler?.path })
  }
  /** Windows leaves a browser behind the other windows when the address comes from the background. */
  const bringForward = async (browserName: string | null) => {
    if (platform !== 'win32' || !browserName) return null
    const { ok } = await windowManager.focusWindow(browserName, { appOnly: true })
    return ok
  }

  return async (
    { note }: Chat,
    actions: OpenUrl[],
    focusApp: string | null,
  ): Promise<ApprovedActionResult> => {
    const browser = resolveBrowser(focusApp)
    const opened: string[] = []
    for (const { url } of actions) {
      const address = normalizeWebUrl(url)
      if (!address) {
        await note(`Can't open "${url}": not a valid web URL.`)
        return { ok: false, error: `"${url}" is not a valid http(s) URL.` }
      }
      if (browser) {
        const { ok } = await windowManager.openUrlInBrowser(address, browser)
        if (!ok) return { ok, error: `Couldn't open ${address} in ${focusApp}.` }
      } else {
        assertTurn()
        await shell.openExternal(address)
      }
      opened.push(address)
    }
    await input.wait(AFTER_OPENING_MS)

    const focusedApp = browser ? focusApp : await findDefaultBrowser(opened[0] ?? '')
    const fronted = await bringForward(focusedApp)
    const urls = opened.map(withoutQuery)
    debug('openUrl.shell', { urls, browser: browser && focusApp, focusedApp, fronted })

    const pages = opened.join(', ')
    const where = focusedApp ?? 'the browser'
    await note(`Opened in ${where}: ${pages}`)
    const log = `Opened ${pages}${focusedApp ? ` in ${focusedApp}` : ''}`
    return { ok: true, log, verify: { opened: true, where }, focusedApp }
  }
}
