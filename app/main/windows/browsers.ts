import { type CommandResult, commandFailure, type Exec, openProgram } from '../platform/commands'
import { powershellArgs, powershellText } from '../platform/powershell'
import { isSameApplication } from './foregroundCheck'
import type { MacApps } from './macApps'
import type { OpenWindows } from './windowList'

/** How often the open windows are looked at while a browser starts. */
const LOOK_MS = 500

export type BrowserEntry = {
  /** Its name, by which macOS opens it. */
  mac: string
  /** Other browsers, in whose place this one is opened. */
  standsFor?: string[]
  /** The name by which Windows finds it without a path. */
  win: string | null
  /** What most distributions call its program. */
  linux: string | null
  /** Other names of its program, looked for in this order. */
  linuxToo?: string[]
}
export const BROWSERS: BrowserEntry[] = [
  {
    mac: 'Microsoft Edge',
    win: 'msedge',
    linux: 'microsoft-edge',
    linuxToo: ['microsoft-edge-stable'],
  },
  {
    mac: 'Google Chrome',
    standsFor: ['Chromium', 'Google Chrome Beta', 'Google Chrome Canary'],
    win: 'chrome',
    linux: 'google-chrome',
    linuxToo: ['google-chrome-stable', 'chromium', 'chromium-browser'],
  },
  {
    mac: 'Firefox',
    standsFor: ['Firefox Developer Edition', 'Firefox Nightly'],
    win: 'firefox',
    linux: 'firefox',
    linuxToo: ['firefox-esr'],
  },
  { mac: 'Brave Browser', win: 'brave', linux: 'brave-browser', linuxToo: ['brave'] },
  { mac: 'Opera', standsFor: ['Opera GX'], win: 'opera', linux: 'opera' },
  { mac: 'Safari', win: null, linux: null },
]

/** The browser that a name means. Null for any other name. */
export const resolveBrowser = (appName?: string | null) =>
  BROWSERS.find(({ mac, standsFor = [] }) =>
    [mac, ...standsFor].some((known) => isSameApplication(known, appName)),
  ) ?? null

type Dependencies = {
  windows: Pick<OpenWindows, 'listOpenWindows'>
  macApps: Pick<MacApps, 'macRunningApps'>
  assertTurn: () => void
  exec: Exec
  platform: string
  now?: () => number
  sleep: (ms: number) => Promise<unknown>
  /** Starts a browser on Linux, where it stays open as the program that was started. */
  open?: (program: string, args: string[]) => Promise<CommandResult>
}
export type Search = {
  waitMs?: number
  intervalMs?: number
  /** The program that opens web links. Without it any browser counts. */
  handlerPath?: string | null
}

/** Opens addresses in the browser of a run, and finds the one that took an address. */
export const createBrowsers = ({
  windows,
  macApps,
  assertTurn,
  exec,
  platform,
  now = () => performance.now(),
  sleep,
  open = openProgram,
}: Dependencies) => {
  /** The caller has let only http and https addresses pass, in their canonical form. */
  const openUrlInBrowser = async (url: string, browser: BrowserEntry | null) => {
    if (!url || !browser) {
      throw new Error('openUrlInBrowser requires a url and a resolved browser.')
    }
    assertTurn()
    const { mac, win, linux, linuxToo = [] } = browser
    switch (platform) {
      case 'darwin':
        return exec('open', ['-a', mac, url])
      case 'win32':
        return win ? exec('powershell', powershellArgs(openScript(win, url))) : notInstalled(mac)
      default: {
        for (const program of linux ? [linux, ...linuxToo] : []) {
          const result = await open(program, [url])
          // Once a program has run, the code is a number.
          if (typeof result.error?.code !== 'string') return result
        }
        return notInstalled(mac)
      }
    }
  }

  /** Answers the program's name as the window list has it, so that its window is found again by that name. */
  const detectOpenBrowser = async ({
    waitMs = 0,
    intervalMs = LOOK_MS,
    handlerPath = null,
  }: Search = {}) => {
    const deadline = now() + waitMs
    for (;;) {
      const found = await findOpenBrowser(handlerPath)
      if (found || now() >= deadline) return found
      await sleep(intervalMs)
      assertTurn()
    }
  }
  const findOpenBrowser = async (handlerPath: string | null) => {
    const seen = await windows.listOpenWindows()
    if (handlerPath) {
      const handler = handlerPath.toLowerCase()
      return seen.find(({ path }) => path.toLowerCase() === handler)?.owner ?? null
    }
    const shown = seen.find(({ owner }) => resolveBrowser(owner))
    if (shown || platform !== 'darwin') return shown?.owner ?? null
    // A full-screen window lies in a space of its own and is not listed.
    return (await macApps.macRunningApps()).find(resolveBrowser) ?? null
  }
  return { openUrlInBrowser, detectOpenBrowser }
}

const notInstalled = (browserName: string) =>
  commandFailure({ message: `${browserName} is not installed` })
const openScript = (program: string, url: string) =>
  `Start-Process ${powershellText(program)} -ArgumentList ${powershellText(url)}`
