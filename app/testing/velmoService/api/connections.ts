import { z } from 'zod'
import { isEnabled } from '../../../shared/definitions'
import type { Json } from '../../modelService/request'
import { check } from '../check'
import { refuse } from '../http'
import type { Item, Items } from '../items'
import { operationsIn, summarizeOperation, withChoices, withoutDisabled } from '../operations'
import type { Projects } from '../projects'
import { draftApi } from './draftApi'
import type { ApiRoutes, Call } from './routes'

type Dependencies = { projects: Projects; items: Items }
type Kind = 'api' | 'mcp_server'

const DRAFT_USD = 0.01
const ids = z.array(z.string()).default([])
const WantedSchema = z.object({ api_ids: ids, mcp_server_ids: ids })

export const connectionRoutes = ({ projects, items }: Dependencies): ApiRoutes => {
  /** The connections with these ids, as far as the account may use them. */
  const readUsable = (kind: Kind, { account }: Call, wanted: string[]) =>
    projects
      .list(account)
      .flatMap((project) => items.listApproved(project, kind))
      .filter(({ id }) => wanted.includes(id))
      .map((item) => withoutDisabled(items.describe(item)))

  const findEditable = (kind: Kind, { account, ids: [id] }: Call) => {
    const item = items.find(kind, id)
    return { item, project: projects.findEditable(account, item.projectId) }
  }
  const change = (kind: Kind, call: Call, changes: Json) => {
    const { item, project } = findEditable(kind, call)
    return { [kind]: items.describe(items.save(kind, project, changes, item)) }
  }
  const routesOf = (kind: Kind, name: string): ApiRoutes => ({
    [`POST /api/projects/*/${name}`]: ({ account, ids: [id], body }) => {
      const project = projects.findEditable(account, id)
      return { [kind]: items.describe(items.save(kind, project, body)) }
    },
    [`GET /api/${name}/*`]: (call) => ({ [kind]: items.describe(findEditable(kind, call).item) }),
    [`PUT /api/${name}/*`]: (call) => {
      const { choices, ...changes } = call.body
      const definition = { ...findEditable(kind, call).item.fields, ...changes }
      return change(kind, call, withChoices(definition, Object(choices)))
    },
  })

  return {
    ...routesOf('api', 'apis'),
    ...routesOf('mcp_server', 'mcp-servers'),
    'PUT /api/mcp-servers/*/tools': (call) =>
      change('mcp_server', call, {
        mcp_server_tools: { tools: call.body.tools },
        mcp_server_protocol_version: call.body.protocol_version,
      }),
    'POST /api/connectors/read': (call) => {
      const wanted = check(WantedSchema, call.body)
      return {
        apis: readUsable('api', call, wanted.api_ids),
        mcp_servers: readUsable('mcp_server', call, wanted.mcp_server_ids),
      }
    },
    'POST /api/connectors/draft': async ({ account, body }) => {
      if (account.balanceUsd <= 0) refuse(402, 'insufficient_credits')
      const draft = await draftApi(body)
      account.balanceUsd -= DRAFT_USD
      return draft
    },
  }
}

/** A connection as the list of projects has it: a line for each thing that it can do, in place of its definition. */
export const summarizeConnection = ({ kind, id, fields }: Item) => {
  const { api_spec, api_source_urls, api_source_notes, mcp_server_tools, ...summary } = fields
  const operations = operationsIn(fields).filter(isEnabled).map(summarizeOperation)
  const list = kind === 'api' ? 'operations' : 'tools'
  return { [`${kind}_id`]: id, ...summary, [list]: operations }
}
