import type { CommandResult } from '../../main/platform/commands'
import type { SystemWindow, WindowList } from '../../main/platform/desktop'
import { failure, recordingExec } from './recordingExec'

export type OtherSystem = {
  /** Programs that run, the one in front first. */
  running?: string[]
  installed?: string[]
  /** Programs whose windows stay behind those of others. */
  shy?: string[]
  /** Programs that run without a window. */
  windowless?: string[]
  /** The left edge of all windows. */
  x?: number
}

/**
 * Stands for Windows or macOS as far as the program's commands go: knows what each does to programs and windows, and
 * writes it down in `orders`.
 */
export const startOtherSystem = ({
  running = [],
  installed = [],
  shy = [],
  windowless = [],
  x = 0,
}: OtherSystem) => {
  const programs = [...new Set([...running, ...installed])]
  const nameOf = (id: string) => programs[Number(id) - 1] ?? ''
  const orders: string[] = []
  const started = new Set(running)
  let windows = running.filter((name) => !windowless.includes(name))
  let frontmostApp = running[0] ?? ''

  const show = (name: string) => {
    started.add(name)
    const others = windows.filter((other) => other !== name)
    if (shy.includes(name)) windows = [...others, name]
    else {
      frontmostApp = name
      if (!windowless.includes(name)) windows = [name, ...others]
    }
  }
  const start = (name: string, address = '') => {
    orders.push(`start ${name} ${address}`.trim())
    if (!installed.includes(name)) return failure('not installed', 1)
    show(name)
    return {}
  }
  const raise = (name: string) => {
    orders.push(`raise ${name}`)
    show(name)
    return {}
  }
  const raiseWindow = (id: string) => raise(nameOf(id))
  const order = (what: string) => (id: string) => {
    orders.push(`${what} ${nameOf(id)}`.trim())
    return { stdout: x === 0 ? 'same' : 'moved' }
  }
  const startMenu = installed.map((name) => `${name}\t${name}`).join('\n')

  /** What commands do, by what they say. The first pattern that fits counts. */
  const meanings: [RegExp, (...said: string[]) => Partial<CommandResult>][] = [
    [/Get-StartApps/, () => ({ stdout: Buffer.from(startMenu).toString('base64') })],
    [/AppsFolder\\(.+)'/, start],
    [/Start-Process '(.+)' -ArgumentList '(.+)'/, start],
    [/IntPtr\](\d+)\n.*SetForegroundWindow\(/s, raiseWindow],
    [/IntPtr\](\d+)\n.*Async\(\$window, 3\)/s, order('maximize')],
    [/IntPtr\](\d+)\n/, order('move')],
    [
      /^find .*\.app/,
      () => ({ stdout: installed.map((name) => `/Applications/${name}.app`).join('\n') }),
    ],
    [/^open -a (.+?)(?: (http.+))?$/, start],
    [
      /id of application .*end run (.+)/s,
      (name = '') => (installed.includes(name) ? {} : failure('no such application', 1)),
    ],
    [/background only is false/, () => ({ stdout: [...started].join(', ') })],
    [/whose frontmost is true/, () => ({ stdout: frontmostApp })],
    [/reopen.*end run (.+)/s, raise],
    [/set frontmost .* id is (\d+)/, raiseWindow],
    [/set size .* id is (\d+)/, order('maximize')],
    [/set position .* id is (\d+)/, order('move')],
    [/AXPress.* id is (\d+)/, order('close')],
    [/set visible/, order('hide all')],
  ]
  const { exec, commands } = recordingExec(() => {
    const command = commands.at(-1)?.join(' ') ?? ''
    for (const [pattern, obey] of meanings) {
      const said = command.match(pattern)
      if (said) return obey(...said.slice(1))
    }
    throw new Error(`Nobody knows what this does: ${command}`)
  })

  const describe = (name: string): SystemWindow => {
    const id = programs.indexOf(name) + 1
    const owner = { name, path: `C:\\${name}.exe`, processId: id }
    return { id, title: `My ${name}`, owner, bounds: { x, y: 0, width: 400, height: 300 } }
  }
  const windowList: WindowList = {
    openWindows: async () => windows.map(describe),
    activeWindow: async () => windows.slice(0, 1).map(describe)[0],
  }
  return { exec, windowList, orders }
}
