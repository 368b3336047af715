import { inPlainLetters } from '../../../shared/asRead'
import type { ListedConnection } from './connection'

/**
 * Finds the connection that a model means. Of two with the same name, only the whole key tells which. A web API and an
 * MCP server may have even that in common: then `isMeant` decides.
 */
export const resolveConnection = <Listed extends Pick<ListedConnection, 'key' | 'name'>>(
  connections: Listed[],
  name: string,
  isMeant: (connection: Listed) => boolean = () => true,
) => {
  const wanted = plain(name)
  if (!wanted) return null
  const whole = findNamed(connections, ({ key }) => key, name)
  if (whole) return connections.find((one) => one.key === whole.key && isMeant(one)) ?? whole
  const bareName = wanted.slice(wanted.lastIndexOf('/') + 1)
  const named = connections.filter((connection) => plain(connection.name) === bareName)
  const matches =
    named.length > 0 ? named : connections.filter(({ key }) => plain(key).includes(wanted))
  return matches.length === 1 ? (matches[0] ?? null) : null
}

/** Tells by an operation which of two connections is meant. */
export const offers = (operation: string) => (connection: Pick<ListedConnection, 'ops'>) =>
  resolveOperation(connection, operation) !== null

export const resolveOperation = <Listed extends { ops: { id: string }[] }>(
  { ops }: Listed,
  name: string,
): Listed['ops'][number] | null => findNamed(ops, ({ id }) => id, name) ?? null

/** Capitals count only where two names differ in nothing else: "task" and "Task" may be a look and a deletion. */
const findNamed = <Named>(list: Named[], nameOf: (one: Named) => string, name: string) => {
  const wanted = plain(name)
  const exact = list.find((one) => nameOf(one) === name.trim())
  return exact ?? list.find((one) => plain(nameOf(one)) === wanted)
}

const plain = (name: string) => inPlainLetters(name).trim()
