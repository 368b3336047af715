import type { StepRoute } from '../../../shared/records/plan'
import type { ListedConnection } from '../connection/connection'
import { offers, resolveConnection, resolveOperation } from '../connection/findConnection'
import { plannerText } from './promptBlocks'

/** The web APIs and MCP servers that one chat may use. */
export type ChatConnections = {
  plannerText: string
  /** Finds a connection, of which an operation is wanted, by its name as a model writes it. */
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
