import { isEnabled } from '../../../shared/definitions'
import type { ConnectorDefinition, McpDraft } from '../../../shared/records/connectorDraft'
import type { VelmoProjects } from '../../projects/velmoProjects'
import { definedAddress, ownAddress } from '../connection/address'
import type { ListedConnection } from '../connection/connection'
import { keysInAddress, lacksKey } from '../connection/keysInAddress'
import { usableTools } from '../connection/operations/toolOperations'

type Dependencies = {
  projects: Pick<
    VelmoProjects,
    'createProjectApi' | 'createProjectMcp' | 'replaceProjectMcpTools' | 'updateProjectConnector'
  >
  /** Syncs the projects until the service has reviewed what was saved. */
  syncUntilReviewed: (failureTag: string) => void
}

export type ProjectSaves = ReturnType<typeof createProjectSaves>

/** Saves the definitions of connections into projects. */
export const createProjectSaves = ({ projects, syncUntilReviewed }: Dependencies) => {
  const create = async (definition: ConnectorDefinition, projectId: string) => {
    if (isPrivate(definedAddress(definition))) return KEY_IN_ADDRESS
    const { type, def } = definition
    const answer =
      type === 'api'
        ? await projects.createProjectApi(projectId, def)
        : await projects.createProjectMcp(projectId, def)
    if (!answer.ok) return answer
    syncUntilReviewed('connectors.syncAfterSave')
    const ref =
      'api' in answer ? `api:${answer.api.api_id}` : `mcp:${answer.mcp_server.mcp_server_id}`
    return { ok: true as const, ref }
  }

  /** Changes a saved definition. `refetched` when it has a new list of tools. */
  const change = async (
    known: ListedConnection,
    { type, def }: ConnectorDefinition,
    refetched = false,
  ) => {
    const { id } = known
    if (type === 'mcp' && refetched) {
      const { mcp_server_tools, mcp_server_protocol_version } = def
      const answer = await projects.replaceProjectMcpTools(id, {
        tools: usableTools(mcp_server_tools.tools),
        protocol_version: mcp_server_protocol_version,
      })
      if (!answer.ok) return answer
    }
    // What everybody in the project can read already is no reason to refuse another change.
    const isNewAddress = type === 'api' && def.api_base_url !== ownAddress(known)
    if (isNewAddress && isPrivate(def.api_base_url)) return KEY_IN_ADDRESS
    const answer = await projects.updateProjectConnector(
      type,
      id,
      type === 'api' ? def : changesOf(def),
    )
    if (answer.ok) syncUntilReviewed('connectors.syncAfterEdit')
    return answer
  }

  return { create, change }
}

/** Whether an address holds a key, which all in the project would read, or only its mask, which nobody could use. */
const isPrivate = (address: string) => keysInAddress(address).length > 0 || lacksKey(address)
const KEY_IN_ADDRESS = { ok: false, error: 'connector_notes_secret' } as const

/** The service changes its own list of tools by what the user has decided about each. */
const changesOf = (def: McpDraft) => ({
  mcp_server_name: def.mcp_server_name,
  mcp_server_description: def.mcp_server_description,
  mcp_server_auth: def.mcp_server_auth,
  mcp_server_auth_param: def.mcp_server_auth_param,
  mcp_server_auth_help: def.mcp_server_auth_help,
  choices: Object.fromEntries(
    usableTools(def.mcp_server_tools.tools).map((tool) => [
      tool.name,
      { enabled: isEnabled(tool), effect: tool['x-velmo-effect'] },
    ]),
  ),
})
