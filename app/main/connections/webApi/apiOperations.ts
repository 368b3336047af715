import { asRecord, isRecord } from '../../../shared/isRecord'
import { withoutLineBreaks } from '../../projects/projectNames'
import { ownServerUrl } from '../address'
import { effectOf, isEnabled, isNestedTooDeeply, shortSummary, textOf } from '../definitions'

const METHODS = ['get', 'put', 'post', 'patch', 'delete', 'head']

export type ApiOperation = {
  id: string
  /** In upper case. */
  method: string
  /** With its parameters in braces: "/tasks/{id}". */
  path: string
  baseUrl: string | null
  summary: string
  description: string
  effect: 'read' | 'write'
  enabled: boolean
  parameters: Parameter[]
  /** As the document describes it. */
  body: Record<string, unknown> | null
}
export type Parameter = { name: string } & Partial<
  Record<'in' | 'required' | 'schema' | 'description' | 'example', unknown>
>

/**
 * The operations of an OpenAPI document, which may hold anything at any place. Each is read by itself: references
 * are not followed, and what the document says of all of them does not count.
 */
export const apiOperations = (spec: unknown): ApiOperation[] =>
  Object.entries(asRecord(asRecord(spec).paths)).flatMap(([path, item]) =>
    METHODS.flatMap((method) => {
      const definition = asRecord(item)[method]
      if (!isRecord(definition)) return []
      const operation = readOperation(method.toUpperCase(), path, definition)
      return isNestedTooDeeply(operation) ? [] : [operation]
    }),
  )

const readOperation = (
  method: string,
  path: string,
  definition: Record<string, unknown>,
): ApiOperation => {
  const { operationId, servers, summary, description, parameters, requestBody } = definition
  return {
    id: withoutLineBreaks(textOf(operationId) || `${method} ${path}`),
    method,
    path,
    baseUrl: ownServerUrl(Array.isArray(servers) ? asRecord(servers[0]).url : null),
    summary: shortSummary(summary),
    description: textOf(description),
    effect: effectOf(definition),
    enabled: isEnabled(definition),
    parameters: Array.isArray(parameters) ? parameters.filter(isParameter) : [],
    body: isRecord(requestBody) ? requestBody : null,
  }
}

/** A reference has no name to be asked for by. */
const isParameter = (value: unknown): value is Parameter =>
  isRecord(value) && typeof value.name === 'string'
