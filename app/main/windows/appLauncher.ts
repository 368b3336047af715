import { homedir } from 'node:os'
import { posix } from 'node:path'
import type { CommandResult, Exec } from '../platform/commands'
import { powershellArgs, powershellText } from '../platform/powershell'
import { resolveBrowser } from './browsers'
import { holdsWordsOf, isSameApplication } from './foregroundCheck'

/** Windows alone takes over 15 s when it is busy, for PowerShell's start and the list of applications. */
const LAUNCH_TIMEOUT_MS = 30_000

/** `app` is the name by which its windows are found. */
type LaunchResult = { ok: true; app: string } | { ok: false; notFound: boolean; error: string }
type Dependencies = { assertTurn: () => void; exec: Exec; platform: string }
export type AppLauncher = ReturnType<typeof createAppLauncher>

/** Starts applications by the names under which the system lists them. */
export const createAppLauncher = ({ assertTurn, exec, platform }: Dependencies) => {
  const options = { timeoutMs: LAUNCH_TIMEOUT_MS }
  const listApps = () => exec('powershell', powershellArgs(LIST_APPS), options)
  const listMacApps = async (): Promise<ListedApp[]> => {
    // Where a folder is missing, the command fails, and still prints what the others have.
    const { stdout } = await exec('find', [...MAC_FOLDERS, ...APPS_IN_THERE], options)
    const paths = stdout.split('\n').filter(Boolean)
    return paths.map((path) => ({ name: posix.basename(path, '.app'), id: path }))
  }

  /** Whether an application is called just so, and not only begins like that. False where nobody can tell. */
  const isInstalled = async (name: string) => {
    switch (platform) {
      case 'win32': {
        const { ok, stdout } = await listApps()
        return ok && readApps(stdout).some((app) => isSameApplication(name, app.name))
      }
      case 'darwin': {
        // The command would take such a name for an option, which can hold a script.
        if (name.startsWith('-')) return false
        return (await exec('osascript', ['-e', FIND_APP, macNameOf(name)])).ok
      }
      default:
        return false
    }
  }

  /** Starts the application that a name means among those that the system lists. */
  const startListed = async (
    name: string,
    apps: ListedApp[],
    start: (app: ListedApp) => Promise<CommandResult>,
  ): Promise<LaunchResult> => {
    const app = findApp(apps, name)
    if (!app) return { ok: false, notFound: true, error: `no installed app matches "${name}"` }
    assertTurn()
    const result = await start(app)
    if (!result.ok) return commandFailed(result)
    // Where the name was shortened, the windows may be shortened in another way.
    const isShortened = !isSameApplication(name, app.name) && holdsWordsOf(name, app.name)
    return { ok: true, app: isShortened ? name : app.name }
  }

  const launchAppNative = async (appName: string): Promise<LaunchResult> => {
    const name = appName.trim()
    if (!name) throw new Error('launchAppNative requires an app name.')
    switch (platform) {
      case 'win32': {
        const list = await listApps()
        if (!list.ok) return commandFailed(list)
        return startListed(name, readApps(list.stdout), ({ id }) =>
          exec('powershell', powershellArgs(startScript(id)), options),
        )
      }
      case 'darwin': {
        const open = (app: string) => exec('open', ['-a', app], options)
        assertTurn()
        const app = macNameOf(name)
        const { ok } = await open(app)
        if (ok) return { ok, app }
        // The command takes whole names only, and people say "Word" for Microsoft Word.
        return startListed(name, await listMacApps(), (listed) => open(listed.name))
      }
      default:
        throw new Error(`launchAppNative is not supported on ${platform}.`)
    }
  }
  return { launchAppNative, isInstalled }
}

/** macOS knows whole names only: "Chrome" is not there, but Google Chrome is. */
const macNameOf = (name: string) => {
  const browser = resolveBrowser(name)?.mac
  return browser && isSameApplication(name, browser) ? browser : name
}
const MAC_FOLDERS = ['/Applications', '/System/Applications', posix.join(homedir(), 'Applications')]
/** Applications are folders, which have others in them. */
const APPS_IN_THERE = ['-maxdepth', '3', '-name', '*.app', '-prune']
/** Fails for a name that no application has, and starts none. */
const FIND_APP = `on run arguments
  id of application (item 1 of arguments)
end run`

const commandFailed = ({ error }: CommandResult) =>
  ({ ok: false, notFound: false, error: error?.message || 'launch command failed' }) as const

/** Leaves one sentence of an error, which users read. PowerShell would add where in the script it was, and all as XML. */
const TELL_ERROR = `
$ErrorActionPreference = 'Stop'
$ProgressPreference = 'SilentlyContinue'
trap {
  [Console]::OutputEncoding = [Text.Encoding]::UTF8
  [Console]::Error.WriteLine($_.Exception.Message)
  exit 1
}
`
/**
 * What the Start menu lists, a line each, in an encoding that no code page changes. The first line keeps a
 * list that could not be read from passing for an empty one.
 */
const LIST_APPS = `${TELL_ERROR}
$lines = Get-StartApps | ForEach-Object { $_.Name + [char]9 + $_.AppID }
[Convert]::ToBase64String([Text.Encoding]::UTF8.GetBytes($lines -join [char]10))
`
type ListedApp = { name: string; id: string }
const readApps = (list: string): ListedApp[] =>
  Buffer.from(list, 'base64')
    .toString()
    .split('\n')
    .map((line) => line.split('\t'))
    .map(([name = '', id = '']) => ({ name, id }))

/** People shorten names: "Zoom" is listed as "Zoom Workplace". What then comes to the front is looked at. */
const findApp = (apps: ListedApp[], wanted: string) =>
  apps.find(({ name }) => name.toLowerCase() === wanted.toLowerCase()) ??
  apps.find(({ name }) => isSameApplication(wanted, name)) ??
  apps.find(({ id }) => isSameApplication(wanted, nameIn(id))) ??
  apps.find((app) => holdsWordsOf(wanted, app.name) && !isUninstaller(app))

/** Many applications are listed beside what removes them, under a name that holds theirs. */
const isUninstaller = ({ name, id }: ListedApp) => /instal|unins/i.test(`${name} ${nameIn(id)}`)

/**
 * What an application is called in its id, as "Microsoft.WindowsCalculator_8wekyb3d8bbwe!App" or the path of its file.
 * Models often say that name, and in other languages the Start menu has another one.
 */
const nameIn = (id: string) =>
  id.replace(/_[a-z\d]{13}!.*$|^.*\\/, '').replace(/([a-z])([A-Z])/g, '$1 $2')

const startScript = (id: string) => `${TELL_ERROR}
Start-Process ${powershellText(`shell:AppsFolder\\${id}`)}
`
