import type { ProjectsState } from '../../shared/records/projects'

type SyncOutcome = { ok: boolean; error?: string }

/** The account's projects on this computer: made by a sync, and gone with the account. */
export type AccountProjects = {
  sync: () => Promise<SyncOutcome & { projectCount?: number }>
  status: () => Promise<ProjectsState>
  clear: () => Promise<unknown>
}

/** The account's schedules on this computer, which come and go like its projects. */
export type AccountSchedules = {
  sync: () => Promise<SyncOutcome & { rowCount?: number }>
  clear: () => Promise<unknown>
}
