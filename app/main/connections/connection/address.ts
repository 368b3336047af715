import { hostOf } from '../../../shared/address'
import type { ConnectorDefinition } from '../../../shared/records/connectorDraft'
import type { ListedConnection, OperationSummary } from './connection'

/** The address of a connection itself. */
export const ownAddress = (connection: ListedConnection) =>
  connection.kind === 'api' ? connection.baseUrl : connection.url

/** The address in a definition, as cards and the service write one. */
export const definedAddress = ({ type, def }: ConnectorDefinition) =>
  type === 'api' ? def.api_base_url : def.mcp_server_url

/** The address at or below which an operation is called: its own, or else that of its connection. */
export const opBaseUrl = (connection: ListedConnection, { baseUrl }: OperationSummary) =>
  baseUrl ?? ownAddress(connection)

export const opHost = (connection: ListedConnection, operation: OperationSummary) =>
  hostOf(opBaseUrl(connection, operation))

/** Whether others on the network can read what is sent to an address. */
export const isInClear = (address: string) => /^http:/i.test(address)

/** The hosts that a connection calls without encryption. */
export const clearHosts = (connection: ListedConnection) => {
  const addresses = [
    ownAddress(connection),
    ...connection.ops.map((operation) => opBaseUrl(connection, operation)),
  ]
  return [...new Set(addresses.filter(isInClear).map(hostOf))]
}

/** All hosts that a connection calls, first that of its own address. Its key goes to no others. */
export const connectionHosts = (connection: ListedConnection) => {
  const hosts = connection.ops.map((operation) => opHost(connection, operation))
  return [...new Set([connection.host, ...hosts])].filter(Boolean)
}
