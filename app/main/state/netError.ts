/** What the user reads when a server gives no answer. The technical reason belongs into the log. */
export const unreachable = (label: string) =>
  `Couldn't reach the ${label} server. Check your internet connection and try again.`

/** The same for a request that cannot even be sent. */
export const notSendable = (label: string) =>
  `The ${label} address or key is not valid. Open Settings.`

/** The technical reason in a word or two, where the server is one that the user has chosen. */
export const noAnswerCause = (error: unknown): string => {
  const { message, cause } = Object(error)
  return String(cause?.code ?? cause?.message ?? message)
}
