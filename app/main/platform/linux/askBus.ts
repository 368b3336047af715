import { readOutput } from '../commands'

const ANSWER_TIMEOUT_MS = 1000

type Question = { bus: 'session' | 'system'; service: string; path: string; method: string }

/** Asks a service of the desktop. The answer is text, and empty when nobody gives one. */
export const askBus = ({ bus, service, path, method }: Question, ...given: string[]) => {
  const how = ['--print-reply=literal', `--reply-timeout=${ANSWER_TIMEOUT_MS}`]
  const call = [`--${bus}`, ...how, `--dest=${service}`, path, method, ...given]
  return readOutput('dbus-send', call, 2 * ANSWER_TIMEOUT_MS)
}

/** Asks for what a service tells of one of its objects. */
export const askProperty = (object: Omit<Question, 'method'>, type: string, name: string) => {
  const method = 'org.freedesktop.DBus.Properties.Get'
  return askBus({ ...object, method }, `string:${type}`, `string:${name}`)
}
