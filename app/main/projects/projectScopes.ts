import { lookUp } from '../../shared/lookUp'
import { byName, findCachedProject } from './projectNames'
import type { Project, ProjectsCache } from './projectsCache'

/** The project of a chat, and the system as Node names it. They decide which tasks and skills the chat may use. */
export type ProjectScope = { projectId: string | null; platform: string }

/** The system as projects name it. Null for one that has no projects of its own. */
export const platformOf = (platform: string) => lookUp(PLATFORM_OF, platform) ?? null
const PLATFORM_OF = { darwin: 'mac', win32: 'windows' } as const

/** The projects that every chat on this system may use. */
export const defaultProjects = (
  cache: ProjectsCache | null,
  platform: string,
  exceptId: string | null = null,
) =>
  usableProjects(cache, platform, exceptId)
    .filter(({ is_default }) => is_default)
    .sort(byName)

/** The projects whose tasks and connections a chat may use, its own first. */
export const scopeProjects = (
  cache: ProjectsCache | null,
  { projectId, platform }: ProjectScope,
): Project[] => [...ownProject(cache, projectId), ...defaultProjects(cache, platform, projectId)]

/** The projects whose skills a chat may use. Where skills are alike, the first one's counts. */
export const skillProjects = (
  cache: ProjectsCache | null,
  { projectId, platform }: ProjectScope,
): Project[] => [
  ...ownProject(cache, projectId),
  ...usableProjects(cache, platform, projectId).sort(byAccess),
]
/** The user's own projects come first. */
export const byAccess = (a: Project, b: Project) => rankOf(a) - rankOf(b) || byName(a, b)
const rankOf = ({ access }: Project) => lookUp(ACCESS_RANK, access) ?? 9
const ACCESS_RANK = { own: 1, shared: 2, public: 3 }

/** The user chose it for the chat, so it counts even when it is blocked or for another system. */
const ownProject = (cache: ProjectsCache | null, projectId: string | null) => {
  const project = findCachedProject(cache, projectId)
  return project ? [project] : []
}

const usableProjects = (cache: ProjectsCache | null, platform: string, exceptId: string | null) =>
  (cache?.projects ?? []).filter(
    (project) =>
      !project.is_blocked &&
      project.project_id !== exceptId &&
      (project.platform === null || project.platform === platformOf(platform)),
  )
