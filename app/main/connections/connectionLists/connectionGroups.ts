import { textOf } from '../../../shared/definitions'
import { projectLabels, qualifiedName } from '../../projects/projectNames'
import type { Project, ProjectsCache } from '../../projects/projectsCache'
import type { ListedConnection } from '../connection/connection'
import { fromApiSummary, fromMcpSummary, OWN_LABEL } from '../connection/connectionRecords'

/** The connections of projects, as the cache knows them, with a name for the group of each project. */
export const connectionGroups = (cache: ProjectsCache | null, projects: Project[]) => {
  const labels = projectLabels(cache)
  return projects.map((project) => {
    const label = labels.get(project.project_id) ?? project.project_name
    const group = isOwnLabel(label) ? `${label} (${project.project_id.slice(0, 8)})` : label
    return { group, connections: connectionsOf(project, group) }
  })
}

/** Another account may have named the project, and none may pass for the user's own connections. */
const isOwnLabel = (label: string) =>
  `${label}/`.toLowerCase().startsWith(`${OWN_LABEL}/`.toLowerCase())

const connectionsOf = (project: Project, group: string): ListedConnection[] => {
  const { project_id: projectId, access, apis, mcp_servers } = project
  const placeOf = (name: string) => ({
    key: qualifiedName(group, textOf(name)),
    access,
    projectId,
  })
  return [
    ...apis
      // The service itself calls these, with a key of its own.
      .filter(({ api_auth }) => api_auth !== 'velmo')
      .map((api) => fromApiSummary(api, placeOf(api.api_name))),
    ...mcp_servers.map((server) => fromMcpSummary(server, placeOf(server.mcp_server_name))),
  ]
}
