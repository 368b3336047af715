import type { ProjectCard, ProjectsView } from '../../shared/records/projects'
import { byName, canEdit, findCachedProject, projectLabels, qualifiedName } from './projectNames'
import { byAccess, defaultProjects } from './projectScopes'
import type { Project, ProjectsCache } from './projectsCache'

/** The projects as the pages list them, on a system that is named as Node names it. */
export const projectsView = (cache: ProjectsCache | null, platform: string): ProjectsView => {
  const projects = cache?.projects ?? []
  const labels = projectLabels(cache)
  const cards = new Map(
    projects.map((project) => [project, projectCard(project, labels.get(project.project_id))]),
  )
  const cardsOf = (chosen: Project[]) => chosen.flatMap((project) => cards.get(project) ?? [])

  const current = findCachedProject(cache, cache?.currentProjectId ?? null)
  const currentProjectId = current?.project_id ?? null
  return {
    synced: cache !== null,
    syncedAt: cache?.syncedAt ?? null,
    currentProjectId,
    current: (current && cards.get(current)) ?? null,
    library: cardsOf(projects.filter(({ is_default }) => !is_default).sort(byAccess)),
    defaults: cardsOf(defaultProjects(cache, platform, currentProjectId)),
    blocked: cardsOf(projects.filter(({ is_blocked }) => is_blocked).sort(byName)),
  }
}

const projectCard = (project: Project, label = project.project_name): ProjectCard => ({
  id: project.project_id,
  label,
  access: project.access,
  role: project.p2u_role,
  canEdit: canEdit(project),
  isDefault: project.is_default,
  platform: project.platform,
  taskCount: project.tasks.length,
  skillCount: project.skill_count,
  connectionCount:
    project.apis.filter(({ api_auth }) => api_auth !== 'velmo').length + project.mcp_servers.length,
  pendingCount: project.pending_count,
  rejectedCount: project.rejected_count,
  sharedBy: project.owner_email,
  isBlocked: project.is_blocked,
  tasks: project.tasks.map(({ task_id, task_name, task_instructions }) => ({
    id: task_id,
    name: task_name,
    qualifiedName: qualifiedName(label, task_name),
    instructions: task_instructions,
    projectId: project.project_id,
  })),
})
