import type { ListedConnection } from '../connection'
import { resolveConnection, resolveOperation } from '../findConnection'

/** The connections that a chat may use, as the planner sees them, with the text that tells it of them. */
export const chatConnections = (connections: ListedConnection[], plannerText: string) => ({
  plannerText,
  resolveConnection: (name: string) => resolveConnection(connections, name),
  resolveOperation,
})
