import { isRecord, type Json } from '../modelService/request'

const METHODS = ['get', 'put', 'post', 'patch', 'delete', 'head']

/** What a connection can do, as its OpenAPI document or its list of tools says it. */
export const operationsIn = ({ api_spec, mcp_server_tools }: Json): Json[] => {
  const tools = isRecord(mcp_server_tools) ? mcp_server_tools.tools : []
  const paths = isRecord(api_spec) && isRecord(api_spec.paths) ? api_spec.paths : {}
  const operations = Object.values(paths)
    .filter(isRecord)
    .flatMap((path) => METHODS.map((method) => path[method]))
  return [tools, operations].flat().filter(isRecord)
}
export const idOf = ({ operationId, name }: Json) => String(operationId ?? name)
export const isEnabled = (operation: Json) => operation['x-velmo-enabled'] === true

export const summarize = (operation: Json) => {
  const [server] = [operation.servers].flat().filter(isRecord)
  return {
    id: idOf(operation),
    summary: operation.summary ?? operation.description ?? '',
    effect: operation['x-velmo-effect'] === 'read' ? 'read' : 'write',
    ...(server && { base_url: server.url }),
  }
}
