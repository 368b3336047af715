import {
  ApiDraftSchema,
  type ConnectorDefinition,
  McpDraftSchema,
} from '../../../shared/records/connectorDraft'
import type { VelmoProjects } from '../../projects/velmoProjects'
import type { ListedConnection } from '../connection/connection'
import { resolveConnection } from '../connection/findConnection'
import { draftFromApi, draftFromMcp } from '../saved/connectorDrafts'
import type { ConnectorsFile } from '../saved/connectorsFile'
import type { AccountScope, ConnectionLists } from './connectionLists'

type Answer =
  ({ ok: true } & ConnectorDefinition) | { ok: false; error: string; status?: number | null }

type Dependencies = {
  file: Pick<ConnectorsFile, 'read'>
  lists: Pick<ConnectionLists, 'listAll'>
  projects: Pick<VelmoProjects, 'readProjectConnector'>
}

/** Finds the connection that a chat wants to change: its whole definition, and where that is kept. */
export const createEditableDefinition = ({ file, lists, projects }: Dependencies) => {
  const readOwn = async (owner: string, id: string): Promise<Answer | null> => {
    const { apis, mcpServers } = await file.read(owner)
    const api = apis.find((entry) => entry.id === id)
    if (api) return { ok: true, type: 'api', def: draftFromApi(api) }
    const server = mcpServers.find((entry) => entry.id === id)
    return server ? { ok: true, type: 'mcp', def: draftFromMcp(server) } : null
  }

  const readOfProject = async ({ kind, id, name }: ListedConnection): Promise<Answer> => {
    const answer = await projects.readProjectConnector(kind, id)
    if (answer.ok) {
      const { row } = answer
      return kind === 'api'
        ? { ok: true, type: kind, def: ApiDraftSchema.parse(row) }
        : { ok: true, type: kind, def: McpDraftSchema.parse(row) }
    }
    const { status = null, error } = answer
    const mayNotEdit = status === 403 || status === 404
    return {
      ok: false,
      status,
      error: mayNotEdit
        ? `${name} belongs to a project you can't edit.`
        : error || 'VelmoLink could not be reached.',
    }
  }

  return async ({
    name,
    type,
    ...account
  }: AccountScope & { name: string; type?: ListedConnection['kind'] }) => {
    const none: Answer = { ok: false, error: `There is no connection named "${name}".` }
    const known = await lists.listAll(account)
    const connection = resolveConnection(known, name, ({ kind }) => kind === type)
    if (!connection) return none
    const { ref, access, projectId, id, key } = connection
    const answer =
      access === 'personal'
        ? ((await readOwn(account.owner, id)) ?? none)
        : await readOfProject(connection)
    return answer.ok ? { ...answer, ref, access, projectId, id, key } : answer
  }
}
