import type { ProjectsView } from '../../shared/records/projects'

/** What the user knows a project by, or null once it is no longer theirs. */
export const projectLabelFor = (projects: ProjectsView | null, projectId: string | null) => {
  if (!projects) return null
  const { current, library, defaults, blocked } = projects
  const all = [...(current ? [current] : []), ...library, ...defaults, ...blocked]
  return all.find(({ id }) => id === projectId)?.label ?? null
}
