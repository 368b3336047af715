import { hostOf } from '../../../shared/address'
import type { ListedConnection, OperationSummary } from './connection'

/** The address at which an operation is called, or below which: its own, else that of its connection. */
export const opBaseUrl = (connection: ListedConnection, { baseUrl }: OperationSummary) =>
  baseUrl ?? (connection.kind === 'api' ? connection.baseUrl : connection.url)

export const opHost = (connection: ListedConnection, operation: OperationSummary) =>
  hostOf(opBaseUrl(connection, operation))

/** All hosts that a connection calls, first that of its own address. Its key goes to no others. */
export const connectionHosts = (connection: ListedConnection) => {
  const hosts = connection.ops.map((operation) => opHost(connection, operation))
  return [...new Set([connection.host, ...hosts])].filter(Boolean)
}
