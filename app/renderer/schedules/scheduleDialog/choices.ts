import { type DesktopAgent, IPC } from '../../../shared/ipc'
import type { ProjectCard, WriteTarget } from '../../../shared/records/projects'
import type { PageState } from '../../pageState'
import type { ProjectActs } from '../../projects/projectActs'
import { scheduleProjectOptions } from '../../projects/projectScope'

export type Choices = {
  projects: ProjectCard[]
  /** By project: where a new task that is meant for it is kept. */
  targets: ReadonlyMap<string, WriteTarget | null>
}
type Dependencies = Pick<PageState, 'projects'> &
  Pick<ProjectActs, 'refreshProjects'> & { invoke: DesktopAgent['invoke'] }

/** The projects that a schedule can be for, as they are now. */
export const findChoices = async ({
  projects,
  refreshProjects,
  invoke,
}: Dependencies): Promise<Choices> => {
  const findTarget = (projectId: string | null) =>
    invoke(IPC.Projects.WriteTarget, { projectId }).catch(() => null)
  await refreshProjects()
  const fallback = await findTarget(null)
  const offered = projects.value ? scheduleProjectOptions(projects.value, fallback?.project_id) : []
  const targets = await Promise.all(
    offered.map(async ({ id }) => [id, await findTarget(id)] as const),
  )
  return { projects: offered, targets: new Map(targets) }
}
