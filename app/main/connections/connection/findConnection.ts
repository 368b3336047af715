import type { ListedConnection } from './connection'

/** The connection that a model means. Between two of the same name only the whole key decides. */
export const resolveConnection = <Listed extends Pick<ListedConnection, 'key' | 'name'>>(
  connections: Listed[],
  name: string,
) => {
  const wanted = plain(name)
  if (!wanted) return null
  const exact = connections.find(({ key }) => key.toLowerCase() === wanted)
  if (exact) return exact
  const bareName = wanted.slice(wanted.lastIndexOf('/') + 1)
  const named = connections.filter((connection) => connection.name.toLowerCase() === bareName)
  const matches =
    named.length > 0 ? named : connections.filter(({ key }) => key.toLowerCase().includes(wanted))
  return matches.length === 1 ? (matches[0] ?? null) : null
}

export const resolveOperation = <Listed extends { ops: { id: string }[] }>(
  { ops }: Listed,
  name: string,
): Listed['ops'][number] | null => {
  const wanted = plain(name)
  return ops.find(({ id }) => id.toLowerCase() === wanted) ?? null
}

const plain = (name: string) => name.trim().toLowerCase()
