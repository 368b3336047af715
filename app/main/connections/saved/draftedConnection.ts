import type { ApiDraft, ConnectorDefinition } from '../../../shared/records/connectorDraft'
import { apiEntry, mcpEntry, personalApi, personalMcp } from '../connection/connectionRecords'

const DRAFT_ID = 'draft'

/** The API that a definition describes before it is saved. */
export const draftedApi = (def: ApiDraft) =>
  personalApi({ id: DRAFT_ID, ...apiEntry(def), spec: def.api_spec })

export const draftedConnection = ({ type, def }: ConnectorDefinition) =>
  type === 'api'
    ? draftedApi(def)
    : personalMcp({ id: DRAFT_ID, ...mcpEntry(def), tools: def.mcp_server_tools.tools })
