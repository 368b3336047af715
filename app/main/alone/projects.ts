import { createVelmoProjectsController as createProgramProjects } from '../projects/velmoProjects'
import { type GivenAccount, withService } from './withService'

/** The projects of whoever is signed in by the settings. */
export const createVelmoProjectsController = (
  account: GivenAccount & {
    /** The system as Node names it. */
    platform?: string
  },
) => createProgramProjects(withService(account))
