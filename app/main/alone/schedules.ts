import { createScheduler as createProgramScheduler } from '../schedule/scheduler'
import { createVelmoSchedulesController as createProgramSchedules } from '../schedule/velmoSchedules'
import type { reportTaskMissing } from './runReports'
import { type GivenAccount, withService } from './withService'

const ignore = () => {}

/** The schedules of whoever is signed in by the settings. */
export const createVelmoSchedulesController = (account: GivenAccount) =>
  createProgramSchedules(withService(account))

type ProgramParts = Parameters<typeof createProgramScheduler>[0]
type Filled = 'tray' | 'debug' | 'syncRows' | 'endScreenSaver'
type Parts = Omit<ProgramParts, Filled | 'settings' | 'schedules' | 'projects' | 'reporter'> &
  Partial<Pick<ProgramParts, Filled>> & {
    settings: GivenAccount['settings']
    schedules: Pick<ProgramParts['schedules'], 'load' | 'save' | 'remove'>
    projects: Pick<ProgramParts['projects'], 'load' | 'readTask'> & {
      /** It need not say whether the projects could be synced. */
      sync: () => Promise<{ ok: boolean } | undefined>
    }
    reporter: { reportTaskMissing: typeof reportTaskMissing }
  }
/** Runs the tasks of schedules that are as the script has synced them last. */
export const createScheduler = ({ schedules, projects, reporter, ...parts }: Parts) => {
  const { settings, debug = ignore } = parts
  return createProgramScheduler({
    tray: { setState: ignore },
    syncRows: async () => ({ ok: true }),
    endScreenSaver: ignore,
    ...parts,
    debug,
    schedules: { mayBeSaved: () => false, ...schedules },
    projects: { ...projects, sync: async () => (await projects.sync()) ?? { ok: true } },
    reporter: {
      reportTaskMissing: (row) => reporter.reportTaskMissing({ settings, debug, ...row }),
    },
  })
}
