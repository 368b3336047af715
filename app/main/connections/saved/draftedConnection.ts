import type { ApiDraft, ConnectorDefinition } from '../../../shared/records/connectorDraft'
import { personalApi, personalMcp } from '../connection/connectionRecords'

const DRAFT_ID = 'draft'

/** The API that a definition describes before it is saved. */
export const draftedApi = (def: ApiDraft) =>
  personalApi({
    id: DRAFT_ID,
    name: def.api_name,
    description: def.api_description,
    base_url: def.api_base_url,
    auth: def.api_auth,
    auth_param: def.api_auth_param,
    auth_help: def.api_auth_help,
    spec: def.api_spec,
  })

export const draftedConnection = ({ type, def }: ConnectorDefinition) =>
  type === 'api'
    ? draftedApi(def)
    : personalMcp({
        id: DRAFT_ID,
        name: def.mcp_server_name,
        description: def.mcp_server_description,
        url: def.mcp_server_url,
        auth: def.mcp_server_auth,
        auth_param: def.mcp_server_auth_param,
        auth_help: def.mcp_server_auth_help,
        tools: def.mcp_server_tools.tools,
      })
