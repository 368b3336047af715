import { asRecord } from '../../shared/isRecord'

/** The user reads this when a server gives no answer. The technical reason belongs in the log. */
export const unreachable = (label: string) =>
  `Couldn't reach the ${label} server. Check your internet connection and try again.`

/** The user reads this when a request cannot even be sent. */
export const notSendable = (label: string) =>
  `The ${label} address or key is not valid. Open Settings.`

/** The technical reason in a word or two, for a user who has chosen the server. */
export const noAnswerCause = (error: unknown): string => {
  const { message, cause } = asRecord(error)
  const { code, message: reason } = asRecord(cause)
  return String(code || reason || message)
}

/** Whether a request failed because nobody could be connected to, as without a network. */
export const isOffline = (error: unknown) =>
  // All addresses of the server were tried, and the code is that of the first.
  asRecord(asRecord(error).cause).name === 'AggregateError' ||
  UNCONNECTED.includes(noAnswerCause(error))
const UNCONNECTED = [
  ...['ENOTFOUND', 'EAI_AGAIN', 'ENETUNREACH', 'EHOSTUNREACH', 'ENETDOWN'],
  ...['ECONNREFUSED', 'UND_ERR_CONNECT_TIMEOUT'],
]

/** Whether a server was reached, but not trusted: as when the clock is wrong, or somebody stands in between. */
export const isUntrusted = (error: unknown) =>
  /CERT|UNABLE_TO_VERIFY_LEAF_SIGNATURE/.test(noAnswerCause(error))

/** What the user can do then. */
export const UNTRUSTED =
  "This computer does not trust the server's certificate. Check its date and time, and whether the network asks for a login first."
