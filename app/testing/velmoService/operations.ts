import { effectOf, isEnabled } from '../../shared/definitions'
import { documentedOperations } from '../../shared/documentedOperations'
import { isRecord } from '../../shared/isRecord'
import type { Json } from '../modelService/request'

/** What a connection can do, as its OpenAPI document or its list of tools has it. */
export const operationsIn = ({ api_spec, mcp_server_tools }: Json): Json[] => {
  const tools = isRecord(mcp_server_tools) ? mcp_server_tools.tools : []
  const operations = documentedOperations(api_spec).map(({ definition }) => definition)
  return [tools, operations].flat().filter(isRecord)
}
const operationName = ({ operationId, name }: Json) => String(operationId ?? name)

/** An operation in a line. */
export const summarizeOperation = (operation: Json) => {
  const [server] = [operation.servers].flat().filter(isRecord)
  return {
    id: operationName(operation),
    summary: String(operation.summary ?? operation.description ?? ''),
    effect: effectOf(operation),
    ...(server && { base_url: server.url }),
  }
}

/** A definition with its author's new choices: an `{ enabled, effect }` by the name of each operation. */
export const withChoices = (definition: Json, choices: Json) => {
  const changed = structuredClone(definition)
  for (const operation of operationsIn(changed)) {
    const choice = choices[operationName(operation)]
    if (isRecord(choice)) {
      operation['x-velmo-enabled'] = choice.enabled
      operation['x-velmo-effect'] = choice.effect
    }
  }
  return changed
}

/** A definition without what its author does not allow, for those who may only use it. */
export const withoutDisabled = (definition: Json) => {
  const disabled = new Set<unknown>(operationsIn(definition).filter((one) => !isEnabled(one)))
  const copy = (value: unknown): unknown => {
    if (Array.isArray(value)) return value.filter((one) => !disabled.has(one)).map(copy)
    if (!isRecord(value)) return value
    const kept = Object.entries(value).filter(([, one]) => !disabled.has(one))
    return Object.fromEntries(kept.map(([name, one]) => [name, copy(one)]))
  }
  return copy(definition) as Json
}
