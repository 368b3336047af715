import { z } from 'zod'
import { looksLikeSecret } from '../../main/state/secretPatterns'
import { isEnabled } from '../../shared/definitions'
import { operationsIn } from './operations'

const name = z.string().trim().min(1).max(200)
const text = z.string().trim().min(1)
const words = z.string().trim().nullish()

const connectionName = z
  .string()
  .trim()
  .regex(/^[^/]{1,200}$/, 'connector_name_invalid')
/** How a request is signed. "velmo" is for connections that the service itself provides. */
const auth = z.enum(['none', 'bearer', 'header', 'query', 'body', 'oauth', 'velmo'])
/** A web address without a login in it. */
const address = z.string().refine((address) => {
  const { protocol, username } = URL.canParse(address) ? new URL(address) : {}
  return /^https?:$/.test(String(protocol)) && !username
})
const notes = words.refine((notes) => !looksLikeSecret(notes), 'connector_notes_secret')
const hasEnabled = (fields: Record<string, unknown>) => operationsIn(fields).some(isEnabled)

/** What the service keeps of each kind of item. */
export const ITEM_SCHEMAS = {
  task: z.object({ task_name: name, task_instructions: text }),
  skill: z.object({
    skill_name: name,
    skill_description: text,
    skill_workflow: text,
    skill_pitfall: words,
  }),
  api: z
    .object({
      api_name: connectionName,
      api_description: text,
      api_base_url: address,
      api_auth: auth,
      api_auth_param: words,
      api_auth_help: words,
      api_spec: z.looseObject({}),
      api_source_urls: z.array(z.string()).nullish(),
      api_source_notes: notes,
    })
    .refine(hasEnabled, 'api_no_enabled_operations'),
  mcp_server: z
    .object({
      mcp_server_name: connectionName,
      mcp_server_description: text,
      mcp_server_url: address,
      mcp_server_auth: auth,
      mcp_server_auth_param: words,
      mcp_server_auth_help: words,
      mcp_server_tools: z.object({ tools: z.array(z.looseObject({ name: z.string() })) }),
      mcp_server_protocol_version: words,
    })
    .refine(hasEnabled, 'mcp_no_enabled_tools'),
}
