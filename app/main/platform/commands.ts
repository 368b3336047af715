import {
  type ChildProcess,
  type ExecFileException,
  execFile,
  type SpawnOptions,
} from 'node:child_process'

const TIMEOUT_MS = 5000
/** The answers of some programs are long, and long is no failure. */
const MOST_OUTPUT_BYTES = 256 * 1024 * 1024

export type CommandResult =
  { ok: true; error: null; stdout: string } | { ok: false; error: CommandError; stdout: string }
/** The code is the exit code, or a text such as "ENOENT" for a program that did not start. */
type CommandError = { message: string; code?: number | string | null }
export type Exec = (
  command: string,
  args: string[],
  options?: { timeoutMs?: number },
) => Promise<CommandResult>

/** Starts a program that runs on beside this one, as Node's own does. */
export type Spawn = (command: string, args: string[], options: SpawnOptions) => ChildProcess

/** Runs one program of the operating system. No shell reads the arguments, and a failure is an answer. */
export const defaultExec: Exec = (command, args, { timeoutMs = TIMEOUT_MS } = {}) =>
  new Promise<CommandResult>((resolve) => {
    const options = {
      timeout: timeoutMs,
      killSignal: 'SIGKILL',
      maxBuffer: MOST_OUTPUT_BYTES,
      windowsHide: true,
    } as const
    const program = execFile(command, args, options, (error, stdout, stderr) => {
      if (error) resolve({ ok: false, error: describeEnd(command, error, stderr), stdout })
      else resolve({ ok: true, error, stdout })
    })
    // Some would wait for more before they end.
    program.stdin?.end()
  })
    // An argument that is too long, or holds a zero character, is thrown.
    .catch(commandFailure)

/** Node's own message repeats the arguments: a whole script, or an address that belongs in no log. */
const describeEnd = (command: string, error: ExecFileException, stderr: string): CommandError => {
  const { code, killed, signal } = error
  // That one says why the program did not start.
  if (typeof code === 'string') return error
  const end = killed && !code ? 'took too long' : `ended with ${code ?? signal}`
  const reason = stderr.trim()
  return Object.assign(new Error(`${command} ${end}${reason && `: ${reason}`}`), { code })
}

export const commandFailure = (error: CommandError): CommandResult => ({
  ok: false,
  error,
  stdout: '',
})

/** PowerShell refuses quotes that come on its command line, so every script with one goes encoded. */
export const powershellArgs = (script: string) => [
  '-NoProfile',
  '-EncodedCommand',
  encodeScript(script),
]
export const encodeScript = (script: string) => Buffer.from(script, 'utf16le').toString('base64')

/** PowerShell takes five characters for a single quote, and each is written twice inside a text. */
export const powershellText = (text: string) => `'${text.replace(/['‘’‚‛]/g, '$&$&')}'`
