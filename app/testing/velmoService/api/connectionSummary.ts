import type { Item } from '../items'
import { isEnabled, operationsIn, summarize } from '../operations'

/** A connection as the list of projects has it: what it can do in a line each, without its definition. */
export const summarizeConnection = ({ kind, id, fields }: Item) => {
  const { api_spec, api_source_urls, api_source_notes, mcp_server_tools, ...summary } = fields
  const operations = operationsIn(fields).filter(isEnabled).map(summarize)
  return {
    [`${kind}_id`]: id,
    ...summary,
    [kind === 'api' ? 'operations' : 'tools']: operations,
  }
}
