import type { StepRoute } from '../../../shared/records/plan'
import type { ListedConnection } from '../connection/connection'
import { offers, resolveConnection, resolveOperation } from '../connection/findConnection'
import { plannerText } from './promptBlocks'

/** The web APIs and MCP servers that one chat may use. */
export type ChatConnections = {
  plannerText: string
  /** Finds the connection that a model names. Between two of the same name, the wanted operation decides. */
  resolveConnection: (name: string, operation: string) => Connection | null
  resolveOperation: (connection: Connection, name: string) => Operation | null
}
type Connection = Pick<StepRoute, 'kind' | 'name'> & { key: string; ops: Operation[] }
type Operation = Pick<StepRoute, 'effect'> & { id: string; summary?: string }

export const chatConnections = (connections: ListedConnection[]): ChatConnections => ({
  plannerText: plannerText(connections),
  resolveConnection: (name, operation) => resolveConnection(connections, name, offers(operation)),
  resolveOperation,
})
