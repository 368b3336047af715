import type { Parameter } from '../../../../shared/documentedOperations'
import type { Auth } from '../auth'

const RESERVED_HEADERS = [
  'authorization',
  'cookie',
  'host',
  'content-length',
  'content-type',
  'mcp-session-id',
  'mcp-protocol-version',
]

/** Whether no argument may fill a parameter: it carries the key, or belongs to the request itself. */
export const isReserved = ({ auth, authParam }: Auth, parameter: Parameter) => {
  if (parameter.in === 'query') return auth === 'query' && parameter.name === authParam
  const name = parameter.name.toLowerCase()
  const carriesKey = auth === 'header' && name === authParam?.toLowerCase()
  return parameter.in === 'header' && (carriesKey || RESERVED_HEADERS.includes(name))
}
