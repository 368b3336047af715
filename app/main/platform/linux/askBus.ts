import { readOutput } from '../commands'

const ANSWER_TIMEOUT_MS = 1000

type Question = {
  bus: 'session' | 'system'
  service: string
  path: string
  method: string
  timeoutMs?: number
}

/** Asks a service of the desktop. The answer is text, and empty when nobody gives one. */
export const askBus = (question: Question, ...given: string[]) => {
  const { bus, service, path, method, timeoutMs = ANSWER_TIMEOUT_MS } = question
  const how = ['--print-reply=literal', `--reply-timeout=${timeoutMs}`]
  const call = [`--${bus}`, ...how, `--dest=${service}`, path, method, ...given]
  return readOutput('dbus-send', call, 2 * timeoutMs)
}

/** Asks for what a service tells of one of its objects. */
export const askProperty = (object: Omit<Question, 'method'>, type: string, name: string) => {
  const method = 'org.freedesktop.DBus.Properties.Get'
  return askBus({ ...object, method }, `string:${type}`, `string:${name}`)
}
