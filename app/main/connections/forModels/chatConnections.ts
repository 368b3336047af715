import type { ListedConnection } from '../connection/connection'
import { resolveConnection, resolveOperation } from '../connection/findConnection'
import { plannerText } from './promptBlocks'

/** The connections that a chat may use, as the planner sees them. */
export const chatConnections = (connections: ListedConnection[]) => ({
  plannerText: plannerText(connections),
  resolveConnection: (name: string) => resolveConnection(connections, name),
  resolveOperation,
})
