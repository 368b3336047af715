import { spawn } from 'node:child_process'
import { createInterface } from 'node:readline'

const running = new Set<number | undefined>()

/** Whether a process is one of these programs, whose windows are the program's own. */
export const isGtkProgram = (processId: number) => running.has(processId)

/**
 * Starts a program that draws with GTK and ends with this process. `ended` settles with its end, whether it has
 * answered, crashed or found no GTK.
 */
export const startGtkProgram = <Order, Event>(path: string, receive: (event: Event) => void) => {
  const program = spawn(process.execPath, [path], { stdio: ['pipe', 'pipe', 'ignore'] })
  running.add(program.pid)
  program.on('exit', () => running.delete(program.pid))
  // A program that has just gone misses nothing.
  program.stdin.on('error', () => {})
  createInterface(program.stdout).on('line', (line) => receive(JSON.parse(line)))
  return {
    tell: (order: Order) => program.stdin.write(`${JSON.stringify(order)}\n`),
    end: () => program.kill('SIGKILL'),
    ended: new Promise<void>((resolve) => {
      program.on('error', () => resolve())
      program.on('close', () => resolve())
    }),
  }
}
