import { appendFileSync, readFileSync, renameSync, statSync } from 'node:fs'
import { stdout } from 'node:process'
import { asRecord, isRecord } from '../../shared/isRecord'
import { stackTop } from '../../shared/stackTop'

export const MAX_LOG_BYTES = 10 * 1024 * 1024

export type Debug = (tag: string, data?: unknown) => void
type LogContext = Record<string, unknown>

// The whole process shares them: several loggers may write to one file, and only one run drives at a time.
const logSizes = new Map<string, number>()
let logContext: LogContext = {}
let mirrorPath: string | null = null

// When nobody reads the output any more, writing fails. Uncaught, that error would be logged, and fail again.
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

/** Says which chat, run and step the next lines belong to. Its keys begin with "_", unlike the line's own. */
export const setLogContext = (context: unknown) => {
  logContext = isRecord(context) ? { ...context } : {}
}
export const patchLogContext = (extra: unknown) => {
  if (isRecord(extra)) logContext = { ...logContext, ...extra }
}
export const clearLogContext = () => setLogContext({})
export const getLogContext = () => ({ ...logContext })

/** Every line of every logger goes into this file too. */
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
    name: name ? asText(name) : 'Error',
    message: asText(message || error),
    cause: cause === undefined || cause === null ? null : asText(cause),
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
    return JSON.stringify({ ...logContext, unserialisable: asText(error) })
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
    // A line that cannot be written is lost in this file alone. Nothing is thrown, since crash handlers log too.
  }
}

/** Some thrown values cannot even be turned into text. */
const asText = (value: unknown) => {
  try {
    return String(value)
  } catch {
    return Object.prototype.toString.call(value)
  }
}
