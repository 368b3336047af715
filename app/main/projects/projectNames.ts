import { withoutHidden } from '../../shared/hiddenCharacters'
import type { Project, ProjectsCache } from './projectsCache'

/** Names are in the order in which a user looks them up. */
export const compareNames = new Intl.Collator().compare
export const byName = (a: Pick<Project, 'project_name'>, b: Pick<Project, 'project_name'>) =>
  compareNames(a.project_name, b.project_name)

export const findCachedProject = (cache: ProjectsCache | null, projectId: string | null) =>
  (cache?.projects ?? []).find(({ project_id }) => project_id === projectId) ?? null

/**
 * The name to show for each project, by its id. Projects of one name are told apart, and always over
 * the whole cache: the service names skills by the same labels.
 */
export const projectLabels = (cache: ProjectsCache | null) => {
  const named = (cache?.projects ?? []).map(({ project_id, project_name }) => ({
    id: project_id,
    name: plainLine(project_name),
  }))
  const counts = new Map<string, number>()
  for (const { name } of named) counts.set(name, (counts.get(name) ?? 0) + 1)
  return new Map(
    named.map(({ id, name }) => [
      id,
      counts.get(name) === 1 ? name : `${name} (${id.slice(0, 8)})`,
    ]),
  )
}

/** The name by which a task is asked for, here and in a model's prompt. */
export const qualifiedName = (label: string, name: string) => `${label}/${plainLine(name)}`

/**
 * Other accounts choose names too, and a name must not write lines of its own into a prompt, nor say there what no user
 * can see.
 */
export const plainLine = (name: string) =>
  withoutHidden(name.replace(/[\n\v\f\r\x85\u2028\u2029]+/g, ' '))

/** What a project is to the user. */
export const projectInfo = (cache: ProjectsCache | null, projectId: string | null) => {
  const project = findCachedProject(cache, projectId)
  if (!project) return null
  const { project_id: id, project_name, access, p2u_role: role, is_default } = project
  return {
    id,
    name: projectLabels(cache).get(id) ?? project_name,
    access,
    role,
    isDefault: is_default,
    canEdit: canEdit(project),
  }
}
export const canEdit = ({ p2u_role }: Pick<Project, 'p2u_role'>) =>
  ['ADMIN', 'EDIT'].includes(p2u_role)
