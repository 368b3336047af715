import {
  type ChildProcess,
  type ExecFileException,
  execFile,
  type SpawnOptions,
  spawn,
  spawnSync,
} from 'node:child_process'

const TIMEOUT_MS = 5000
/** The answers of some programs are long, and long is no failure. */
const MOST_OUTPUT_BYTES = 256 * 1024 * 1024
/** A program that cannot run ends within a fraction of this. */
const BEGUN_MS = 2000

export type CommandResult =
  { ok: true; error: null; stdout: string } | { ok: false; error: CommandError; stdout: string }
/** The code is the exit code, or a text such as "ENOENT" for a program that did not start. */
type CommandError = { message: string; code?: number | string | null }

export type Exec = (
  command: string,
  args: string[],
  options?: { timeoutMs?: number },
) => Promise<CommandResult>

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
    // Some programs would wait for more input before they end.
    program.stdin?.end()
  })
    // Node throws for an argument that is too long or holds a zero character.
    .catch(commandFailure)

/** Node's own message repeats the arguments: a whole script, or an address that belongs in no log. */
const describeEnd = (command: string, error: ExecFileException, stderr: string): CommandError => {
  const { code, killed, signal } = error
  // This error says why the program did not start.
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

/** Starts a program that may stay open, also when we end, and answers whether it began well. */
export const openProgram = (command: string, args: string[]) =>
  new Promise<CommandResult>((resolve, reject) => {
    // With a pipe to us it would fail at its next output after our end.
    const program = spawn(command, args, { detached: true, stdio: 'ignore' })
    const began = () => resolve({ ok: true, error: null, stdout: '' })
    program.on('error', reject)
    program.on('exit', (code, signal) => {
      if (code === 0) began()
      else reject({ message: `${command} ended with ${code ?? signal}`, code })
    })
    setTimeout(began, BEGUN_MS).unref()
    program.unref()
  }).catch(commandFailure)

/** What a program prints, for a caller that cannot wait. A program that fails prints nothing as a rule. */
export const readOutput = (command: string, args: string[], timeoutMs?: number) => {
  const { stdout } = spawnSync(command, args, {
    encoding: 'utf8',
    timeout: timeoutMs,
    // A service that the program starts keeps its error output open, and would be waited for.
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  // Null where there is no such program.
  return stdout ?? ''
}

/** Starts a program that works beside this one and talks with it. */
export type Spawn = (command: string, args: string[], options: SpawnOptions) => ChildProcess
export const defaultSpawn: Spawn = spawn
