import type { WriteTarget } from '../../shared/records/projects'
import { compareNames, projectInfo } from './projectNames'
import type { Project, ProjectsCache } from './projectsCache'

const STARTER_SUFFIX = "'s desk"
const STARTER_MAX_NAME = 200
const LONGEST_TAIL = ' 0000-00-00 00:00:00'
/** What the service appends when a starter's name is taken: a date, then a time, then a code. */
const STARTER_TAIL_RE = / (?:\d{4}-\d\d-\d\d(?: \d\d(?::\d\d:\d\d)?)?|[a-z2-7]{4})$/

/**
 * Where the service will keep something that is saved into a project, or into none in particular.
 * The service decides by the same rules, which these follow to the letter.
 */
export const writeTarget = (
  cache: ProjectsCache | null,
  projectId: string | null,
  email?: string | null,
): WriteTarget => {
  const editable = [projectId, cache?.currentProjectId ?? null]
    .map((id) => projectInfo(cache, id))
    .find((info) => info?.canEdit)
  if (editable) return { project_id: editable.id, project_name: editable.name }

  const own = (cache?.projects ?? []).filter(({ access }) => access === 'own').sort(oldestFirst)
  const target = findStarter(own, email) ?? own[0]
  if (target) return { project_id: target.project_id, project_name: target.project_name }
  return { project_id: null, project_name: starterProjectName(email) }
}

/** A project without a date is older than all others. */
const oldestFirst = (a: Project, b: Project) =>
  compareNames(a.created_at ?? '', b.created_at ?? '') || compareNames(a.project_id, b.project_id)

/** Finds the starter with the plain name, or else with the shortest. */
const findStarter = (projects: Project[], email?: string | null) => {
  const plain = starterProjectName(email).toLowerCase()
  const rankOf = ({ project_name }: Project) => (tidy(project_name) === plain ? 0 : 1)
  return projects
    .filter(({ project_name }) => looksLikeStarter(project_name, email))
    .sort((a, b) => rankOf(a) - rankOf(b) || a.project_name.length - b.project_name.length)[0]
}

/** The project that every account gets when it is made. */
export const starterProjectName = (email?: string | null) => {
  const [localPart = ''] = (email ?? '').split('@')
  const maxChars = STARTER_MAX_NAME - STARTER_SUFFIX.length - LONGEST_TAIL.length
  return `${(localPart.trim() || 'user').slice(0, maxChars)}${STARTER_SUFFIX}`
}

export const looksLikeStarter = (projectName?: string | null, email?: string | null) => {
  const plain = starterProjectName(email).toLowerCase()
  const name = tidy(projectName)
  return (
    name === plain || (name.startsWith(plain) && STARTER_TAIL_RE.test(name.slice(plain.length)))
  )
}
const tidy = (name?: string | null) => (name ?? '').trim().toLowerCase()
