import { spawn } from 'node:child_process'
import { type CommandResult, commandFailure } from './commands'

/** A browser that cannot run ends within a fraction of this. */
const BEGUN_MS = 2000

/** Starts a program that may stay open, also when we end, and answers whether it began well. */
export const startProgram = (command: string, args: string[]) =>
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
