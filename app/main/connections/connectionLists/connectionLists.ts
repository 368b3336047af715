import { oncePer } from '../../../shared/oncePer'
import { scopeProjects } from '../../projects/projectScopes'
import type { ProjectsCache } from '../../projects/projectsCache'
import { connectionHosts } from '../connection/address'
import type { Connection, ListedConnection } from '../connection/connection'
import { personalApi, personalMcp } from '../connection/connectionRecords'
import { tryOperation } from '../connection/inputs/operationInputs'
import type { ConnectorsFile } from '../saved/connectorsFile'
import type { SavedKeys } from '../saved/savedKeys'
import { connectionGroups } from './connectionGroups'

/** Whose connections are wanted. Without a cache of projects these are only the user's own. */
export type AccountScope = { owner: string; cache: ProjectsCache | null }
export type ChatScope = AccountScope & { projectId: string | null }

type Dependencies = {
  file: Pick<ConnectorsFile, 'read'>
  keys: Pick<SavedKeys, 'hasKey'>
  /** The operating system, as Node names it. */
  platform: string
}
export type ConnectionLists = ReturnType<typeof createConnectionLists>

// Reading all operations of a published definition takes a while.
const ownApi = oncePer(personalApi)
const ownServer = oncePer(personalMcp)
const canTry = oncePer((connection: Connection) => tryOperation(connection) !== null)

/** Which connections there are. Those of projects come from the cache, with no more than summaries of operations. */
export const createConnectionLists = ({ file, keys, platform }: Dependencies) => {
  const listOwn = async (owner: string): Promise<Connection[]> => {
    const { apis, mcpServers } = await file.read(owner)
    return [...apis.map(ownApi), ...mcpServers.map(ownServer)]
  }

  /** The connections of the chat's project, then those of the projects that every chat may use. */
  const listOfProjects = ({ cache, projectId }: Omit<ChatScope, 'owner'>) =>
    connectionGroups(cache, scopeProjects(cache, { projectId, platform })).flatMap(
      ({ connections }) => connections,
    )

  /** All connections that a chat may use. */
  const inScope = async ({ owner, ...chat }: ChatScope): Promise<ListedConnection[]> => [
    ...listOfProjects(chat),
    ...(await listOwn(owner)),
  ]

  /** All connections that the user has, as the settings show them. */
  const listAll = async ({ owner, cache }: AccountScope) => {
    const toRow = async <Listed extends ListedConnection>(connection: Listed, group: string) => {
      const hosts = connectionHosts(connection)
      const hasKey = await keys.hasKey(owner, connection, hosts[0])
      return { ...connection, group, hosts, hasKey }
    }
    const own = (await listOwn(owner)).map(async (connection) => ({
      ...(await toRow(connection, 'Just me')),
      canTry: canTry(connection),
    }))
    const ofProjects = connectionGroups(cache, cache?.projects ?? []).flatMap(
      ({ group, connections }) => connections.map((connection) => toRow(connection, group)),
    )
    return Promise.all([...own, ...ofProjects])
  }

  return { listOwn, listOfProjects, inScope, listAll }
}

/** The connection with this `ref`, as `listAll` has it. Its user may remove it at any time. */
export const findByRef = async (
  { listAll }: Pick<ConnectionLists, 'listAll'>,
  account: AccountScope,
  ref: string,
) => (await listAll(account)).find((connection) => connection.ref === ref)
