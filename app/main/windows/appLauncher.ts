import type { CommandResult, Exec } from '../platform/commands'
import { powershellArgs, powershellText } from '../platform/powershell'
import { holdsWordsOf, isSameApplication } from './foregroundCheck'

/** Windows alone takes over 15 s when it is busy, for PowerShell's start and the list of applications. */
const LAUNCH_TIMEOUT_MS = 30_000

type LaunchResult = { ok: true } | { ok: false; notFound: boolean; error: string }
type Dependencies = { assertTurn: () => void; exec: Exec; platform: string }

/** Starts applications by the names under which the system lists them. */
export const createAppLauncher = ({ assertTurn, exec, platform }: Dependencies) => {
  const launchAppNative = async (appName: string): Promise<LaunchResult> => {
    const name = appName.trim()
    if (!name) throw new Error('launchAppNative requires an app name.')
    const notFound = {
      ok: false,
      notFound: true,
      error: `no installed app matches "${name}"`,
    } as const
    const options = { timeoutMs: LAUNCH_TIMEOUT_MS }

    switch (platform) {
      case 'win32': {
        const list = await exec('powershell', powershellArgs(LIST_APPS), options)
        if (!list.ok) return commandFailed(list)
        const app = findApp(readApps(list.stdout), name)
        if (!app) return notFound
        assertTurn()
        const start = await exec('powershell', powershellArgs(startScript(app.id)), options)
        return start.ok ? { ok: true } : commandFailed(start)
      }
      case 'darwin': {
        assertTurn()
        const { ok } = await exec('open', ['-a', name], options)
        return ok ? { ok } : notFound
      }
      default:
        throw new Error(`launchAppNative is not supported on ${platform}.`)
    }
  }
  return { launchAppNative }
}

const commandFailed = ({ error }: CommandResult) =>
  ({ ok: false, notFound: false, error: error?.message || 'launch command failed' }) as const

/**
 * What the Start menu lists, a line each, in an encoding that no code page changes. The first line keeps a
 * list that could not be read from passing for an empty one.
 */
const LIST_APPS = `
$ErrorActionPreference = 'Stop'
$lines = Get-StartApps | ForEach-Object { $_.Name + [char]9 + $_.AppID }
[Convert]::ToBase64String([Text.Encoding]::UTF8.GetBytes($lines -join [char]10))
`
const readApps = (list: string) =>
  Buffer.from(list, 'base64')
    .toString()
    .split('\n')
    .map((line) => line.split('\t'))
    .map(([name = '', id = '']) => ({ name, id }))

/** People shorten names: "Zoom" is listed as "Zoom Workplace". What then comes to the front is looked at. */
const findApp = (apps: ReturnType<typeof readApps>, wanted: string) =>
  apps.find(({ name }) => name.toLowerCase() === wanted.toLowerCase()) ??
  apps.find(({ name }) => isSameApplication(wanted, name)) ??
  apps.find(({ name }) => holdsWordsOf(wanted, name))

const startScript = (id: string) => `
$ErrorActionPreference = 'Stop'
Start-Process ${powershellText(`shell:AppsFolder\\${id}`)}
`
