import type { ListedConnection, OperationSummary } from './connection'

/** Empty for what is no address. */
export const hostOf = (address: string) => (URL.canParse(address) ? new URL(address).host : '')

/** The address of an operation that has its own, without a slash at its end. Null for "/v2" and the like. */
export const ownServerUrl = (address: unknown) => {
  if (typeof address !== 'string' || !URL.canParse(address)) return null
  const { protocol, href } = new URL(address)
  // Looks back so as not to try each place of a long row of slashes, which would hold up the program.
  return /^https?:$/.test(protocol) ? href.replace(/(?<!\/)\/+$/, '') : null
}

/** Where an operation is called, or below what: its own address, else that of its connection. */
export const opBaseUrl = (connection: ListedConnection, { baseUrl }: OperationSummary) =>
  baseUrl ?? (connection.kind === 'api' ? connection.baseUrl : connection.url)

export const opHost = (connection: ListedConnection, operation: OperationSummary) =>
  hostOf(opBaseUrl(connection, operation))

/** Every host that a connection calls, to which its key is pinned. That of its own address comes first. */
export const connectionHosts = (connection: ListedConnection) => {
  const hosts = connection.ops.map((operation) => opHost(connection, operation))
  return [...new Set([connection.host, ...hosts])].filter(Boolean)
}
