import type { ApiDraft, ConnectorDefinition } from '../../../shared/records/connectorDraft'
import { personalApi, personalMcp } from '../connection/connectionRecords'

/** What a definition that is not saved yet describes. */
export const draftedApi = (def: ApiDraft, id: string) =>
  personalApi({
    id,
    name: def.api_name,
    description: def.api_description,
    base_url: def.api_base_url,
    auth: def.api_auth,
    auth_param: def.api_auth_param,
    auth_help: def.api_auth_help,
    spec: def.api_spec,
  })

export const draftedConnection = ({ type, def }: ConnectorDefinition, id: string) =>
  type === 'api'
    ? draftedApi(def, id)
    : personalMcp({
        id,
        name: def.mcp_server_name,
        description: def.mcp_server_description,
        url: def.mcp_server_url,
        auth: def.mcp_server_auth,
        auth_param: def.mcp_server_auth_param,
        auth_help: def.mcp_server_auth_help,
        tools: def.mcp_server_tools.tools,
      })
