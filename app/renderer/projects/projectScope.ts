import type { ProjectCard, ProjectsView, TaskRow } from '../../shared/records/projects'

/** A project with the tasks that every new chat can do. */
export type TaskGroup = ProjectCard & { kind: 'current' | 'default' }
type Change = { projectId: string | null }

/** The tasks of the current project, which may have none, and those of the default projects. */
export const tasksInScope = ({ current, defaults }: ProjectsView): TaskGroup[] => {
  const groups = defaults
    .filter(hasTasks)
    .map((project): TaskGroup => ({ ...project, kind: 'default' }))
  return current ? [{ ...current, kind: 'current' }, ...groups] : groups
}
export const allTasksInScope = (projects: ProjectsView) =>
  tasksInScope(projects).flatMap(({ tasks }) => tasks)

/** Whether every new chat can do a task. */
export const isInScope = ({ current, defaults }: ProjectsView, { projectId }: TaskRow) =>
  current?.id === projectId || defaults.some(({ id }) => id === projectId)

/** Whether a task can run now, or once its project is the current one. Null if it never can. */
export const taskRunAction = (
  projects: ProjectsView,
  task: TaskRow,
  project: ProjectCard,
): 'run' | 'switch' | null => {
  if (isInScope(projects, task)) return 'run'
  return project.isDefault || project.isBlocked ? null : 'switch'
}

export const findProject = (projects: ProjectsView | null, projectId: string | null) => {
  if (!projects || !projectId) return null
  const { current, library, defaults, blocked } = projects
  const all = [...(current ? [current] : []), ...library, ...defaults, ...blocked]
  return all.find(({ id }) => id === projectId) ?? null
}
/** The label of a project, or null where there is none, or it is gone. */
export const projectLabelFor = (projects: ProjectsView | null, projectId: string | null) =>
  findProject(projects, projectId)?.label ?? null

/** A task by its id, unless the user has blocked its project. */
export const findSyncedTask = (projects: ProjectsView | null, taskId: string) => {
  if (!projects) return null
  const { current, defaults, library } = projects
  const open = [...(current ? [current] : []), ...defaults, ...library.filter(isOpen)]
  for (const { tasks } of open) {
    const task = tasks.find(({ id }) => id === taskId)
    if (task) return task
  }
  return null
}

/** Where a task is that a schedule has missed. Null for one that is in no project. */
export type TaskPlace = 'open' | 'blocked' | null
export const placeOfTask = (projects: ProjectsView | null, taskId: string): TaskPlace => {
  if (findSyncedTask(projects, taskId)) return 'open'
  const isInside = ({ tasks }: ProjectCard) => tasks.some(({ id }) => id === taskId)
  return projects?.blocked.some(isInside) ? 'blocked' : null
}

/** Other people's projects may hold nothing but skills, which have no page here. */
export const listsProject = (project: ProjectCard) => project.access === 'own' || hasUse(project)

/** The parts of the list of projects. */
export const shownProjects = ({ library, defaults }: ProjectsView) => {
  const listed = library.filter(isOpen).filter(listsProject)
  const ofAccess = (kind: string) => listed.filter(({ access }) => access === kind)
  return {
    own: ofAccess('own'),
    shared: ofAccess('shared'),
    public: [...defaults.filter(hasUse), ...ofAccess('public')],
  }
}

const ACCESS_ORDER = ['own', 'shared', 'public']

/** The projects to choose from, or null without any. A change that is on its way counts already. */
export const currentProjectOptions = ({
  currentProjectId,
  library,
  switching,
}: ProjectsView & { switching?: Change | null }) => {
  const selectedId = switching ? switching.projectId : currentProjectId
  // Without the current one, the list would say that there is none, and nobody could leave it.
  const offered = library.filter(
    (project) => project.id === currentProjectId || (isOpen(project) && listsProject(project)),
  )
  const choices = ACCESS_ORDER.flatMap((kind) => offered.filter(({ access }) => access === kind))
  if (choices.length === 0 && !currentProjectId) return null
  return [
    { value: '', label: 'No project', selected: !selectedId },
    ...choices.map(({ id, label }) => ({ value: id, label, selected: id === selectedId })),
  ]
}

export type ScheduleProject = Pick<ProjectCard, 'id' | 'label' | 'tasks'>
/** The projects that have a task to schedule, or that a new one can be written into. */
export const scheduleProjectOptions = (
  { current, library, defaults }: ProjectsView,
  usualTargetId: string | null = null,
): ScheduleProject[] => {
  const own = library.filter(({ access }) => access === 'own')
  const choices = [
    ...(current ? [current] : []),
    ...own.filter(({ id }) => id === usualTargetId),
    ...own,
    ...library.filter(isOpen).filter(hasTasks),
    ...defaults.filter(hasTasks),
  ]
  const byId = new Map(choices.map(({ id, label, tasks }) => [id, { id, label, tasks }]))
  return [...byId.values()]
}

const hasTasks = ({ tasks }: ProjectCard) => tasks.length > 0
const hasUse = (project: ProjectCard) => hasTasks(project) || project.connectionCount > 0
const isOpen = ({ isBlocked }: ProjectCard) => !isBlocked
