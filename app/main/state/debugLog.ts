import { appendFileSync, readFileSync, renameSync, statSync } from 'node:fs'
import { stdout } from 'node:process'
import { asRecord, isRecord } from '../../shared/isRecord'
import { stackTop } from '../../shared/stackTop'

export const MAX_LOG_BYTES = 10 * 1024 * 1024

export type Debug = (tag: string, data?: unknown) => void
type LogContext = Record<string, unknown>

// One for the whole process: loggers on the same file share its size, and only one run drives at a time.
const logSizes = new Map<string, number>()
let logContext: LogContext = {}
let mirrorPath: string | null = null

// Nobody may read it any more. That would count as an uncaught error, which is logged, and so on.
stdout.on('error', () => {})

/** The technical log. It holds no prompt, no typed text and no secret, and it never fails its caller. */
export const createDebugLogger = ({ logPath }: { logPath: string }): Debug => {
  return (tag, data) => {
    const line = `[debug] ${tag}: ${bodyOf(data)}\n`
    const stampedLine = `${new Date().toISOString()} ${line}`
    const mirror = mirrorPath
    attempt(() => appendCapped(logPath, stampedLine))
    if (mirror && mirror !== logPath) attempt(() => appendCapped(mirror, stampedLine))
    attempt(() => stdout.write(line))
  }
}

/** Which chat, run and step the lines belong to. The keys begin with "_", apart from a payload's own. */
export const setLogContext = (context: unknown) => {
  logContext = isRecord(context) ? { ...context } : {}
}
export const patchLogContext = (extra: unknown) => {
  if (isRecord(extra)) logContext = { ...logContext, ...extra }
}
export const clearLogContext = () => setLogContext({})
export const getLogContext = () => ({ ...logContext })

/** A second file that gets every line of every logger. */
export const setMirrorPath = (path?: string | null) => {
  mirrorPath = path || null
}

/** All that the log still holds, the oldest line first. */
export const readLog = (logPath: string) => readIfThere(rotated(logPath)) + readIfThere(logPath)

/** How a thrown value is logged, whatever it is. */
export const summarizeError = (error: unknown) => {
  const { name, message, cause, code, stack } = asRecord(error)
  const { code: causeCode, errors } = asRecord(cause)
  const [firstError] = Array.isArray(errors) ? errors : []
  return {
    name: name ? textOf(name) : 'Error',
    message: textOf(message || error),
    cause: cause === undefined || cause === null ? null : textOf(cause),
    code: code ?? causeCode ?? asRecord(firstError).code ?? null,
    stackTop: stackTop(stack),
  }
}

const bodyOf = (data: unknown) => {
  if (typeof data === 'string') return data
  const payload = isRecord(data) ? { ...logContext, ...data } : data
  try {
    return JSON.stringify(payload) ?? 'null'
  } catch (error) {
    return JSON.stringify({ ...logContext, unserialisable: textOf(error) })
  }
}

const appendCapped = (path: string, line: string) => {
  const bytes = Buffer.byteLength(line)
  let size = logSizes.get(path) ?? sizeOnDisk(path)
  if (size + bytes > MAX_LOG_BYTES) {
    // The file may have been deleted or rotated since it was last measured.
    size = sizeOnDisk(path)
    if (size > 0 && size + bytes > MAX_LOG_BYTES) {
      renameSync(path, rotated(path))
      size = 0
    }
  }
  appendFileSync(path, line, { mode: 0o600 })
  logSizes.set(path, size + bytes)
}

const rotated = (path: string) => `${path}.1`
const sizeOnDisk = (path: string) => statSync(path, { throwIfNoEntry: false })?.size ?? 0
const readIfThere = (path: string) => (sizeOnDisk(path) > 0 ? readFileSync(path, 'utf8') : '')

const attempt = (write: () => void) => {
  try {
    write()
  } catch {
    // The line is lost for this one place: crash handlers log too, and must not fail in turn.
  }
}

/** Some thrown values cannot even be turned into text. */
const textOf = (value: unknown) => {
  try {
    return String(value)
  } catch {
    return Object.prototype.toString.call(value)
  }
}
