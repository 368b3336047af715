import { joinGiven } from '../../shared/joinGiven'
import { lookUp } from '../../shared/lookUp'
import type { ProjectCard, ProjectsView } from '../../shared/records/projects'
import { SITE_NAME } from '../../shared/releaseChannels'
import { counted } from '../look/counted'
import { timeText } from '../look/dates'
import { shownProjects } from './projectScope'

const ROLE_LABEL = { VIEW: 'View only', EDIT: 'Can edit', ADMIN: 'Admin' }
const PLATFORM_LABEL = { mac: 'Mac', windows: 'Windows' }
const WHOSE = { own: 'Yours', shared: 'Shared with you' }

type Parts = (string | false | null)[]
const join = (parts: Parts) => joinGiven(parts, ' · ')
const roleLabel = ({ role }: ProjectCard) => lookUp(ROLE_LABEL, role) ?? role

/** What is in a project, but not here: the service reviews it still, or has turned it down. */
export const heldParts = ({
  pendingCount,
  rejectedCount,
}: Pick<ProjectCard, 'pendingCount' | 'rejectedCount'>) => [
  ...(pendingCount > 0 ? [`${pendingCount} awaiting review`] : []),
  ...(rejectedCount > 0 ? [`${rejectedCount} rejected`] : []),
]
/** How much of a project can be used, and what is held back if that is asked for. Only its owner is told of the skills. */
export const projectCountsText = (project: ProjectCard, { held = false } = {}) => {
  const { access, taskCount, skillCount, connectionCount } = project
  const isOwn = access === 'own'
  const counts = join([
    taskCount > 0 && counted(taskCount, 'task'),
    isOwn && skillCount > 0 && counted(skillCount, 'skill'),
    connectionCount > 0 && counted(connectionCount, 'connection'),
    ...(held ? heldParts(project) : []),
  ])
  return counts || (isOwn ? 'Empty' : 'No tasks')
}
const ownMeta = (project: ProjectCard) => projectCountsText(project, { held: true })
const sharedMeta = (project: ProjectCard) =>
  join([projectCountsText(project), project.sharedBy && `shared by ${project.sharedBy}`])

/** What stands under a project's name in each part of the list. */
export const TILE_META = {
  own: ownMeta,
  shared: sharedMeta,
  public: (project: ProjectCard) => join([projectCountsText(project), 'Public']),
}

type Pill = { text: string; tone: 'accent' | 'dim' }
export const projectPills = (project: ProjectCard, isCurrent: boolean): Pill[] => {
  const platform = lookUp(PLATFORM_LABEL, project.platform ?? '') ?? 'Mac & Windows'
  const said = [
    ...(project.access === 'shared' ? [roleLabel(project)] : []),
    ...(project.isDefault ? ['Default project', platform] : []),
  ]
  const pills = said.map((text) => ({ text, tone: 'dim' as const }))
  return isCurrent ? [...pills, { text: 'Current', tone: 'accent' }] : pills
}

/** The line over the title of a project's own page. */
export const pageKicker = (project: ProjectCard, isCurrent: boolean) => {
  const whose = lookUp(WHOSE, project.access) ?? (project.isDefault ? 'Default project' : 'Public')
  return join([whose, roleLabel(project), isCurrent && 'Current project'])
}
/** The line under that title. */
export const pageMeta = (project: ProjectCard) => {
  if (project.access === 'own') return ownMeta(project)
  const held = joinGiven(heldParts(project), ', ')
  return join([sharedMeta(project), held && `${held} on ${SITE_NAME}`])
}

/** How many projects there are, and when that was last synced. */
export const syncText = (projects: ProjectsView | null) => {
  if (!projects?.synced) return 'Projects: not synced yet'
  const { syncedAt } = projects
  const count = Object.values(shownProjects(projects)).flat().length
  return join([counted(count, 'project'), syncedAt && `synced ${timeText(Date.parse(syncedAt))}`])
}
