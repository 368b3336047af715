/** What the user reads when a server gives no answer. The technical reason belongs into the log. */
export const unreachable = (label: string) =>
  `Couldn't reach the ${label} server. Check your internet connection and try again.`

/** The same for a request that cannot even be sent. */
export const notSendable = (label: string) =>
  `The ${label} address or key is not valid. Open Settings.`
