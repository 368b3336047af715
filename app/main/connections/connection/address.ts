import { hostOf } from '../../../shared/address'
import type { ListedConnection, OperationSummary } from './connection'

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
