import { ownServerUrl } from './address'
import { effectOf, isEnabled, shortSummary, textOf } from './definitions'
import { asRecord, isRecord } from './isRecord'

/** An operation of an API, and what the user has decided about it. */
export type DocumentedOperation = ReturnType<typeof read>

const METHODS = ['get', 'put', 'post', 'patch', 'delete', 'head']

/**
 * The operations of an OpenAPI document, which may hold anything at any place. Each is read by itself: references are
 * not followed, and what the document says of all operations together does not count.
 */
export const documentedOperations = (spec: unknown) =>
  Object.entries(asRecord(asRecord(spec).paths)).flatMap(([path, item]) =>
    METHODS.flatMap((method) => {
      const definition = asRecord(item)[method]
      return isRecord(definition) ? [read(method.toUpperCase(), path, definition)] : []
    }),
  )

const read = (method: string, path: string, definition: Record<string, unknown>) => {
  const { operationId, servers, summary } = definition
  return {
    id: textOf(operationId) || `${method} ${path}`,
    /** In upper case. */
    method,
    /** With its parameters in braces: "/tasks/{id}". */
    path,
    baseUrl: ownServerUrl(Array.isArray(servers) ? asRecord(servers[0]).url : null),
    summary: shortSummary(summary),
    effect: effectOf(definition),
    enabled: isEnabled(definition),
    /** The whole operation as it stands in the document. */
    definition,
  }
}
