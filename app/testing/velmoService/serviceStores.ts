import { type Account, createAccounts } from './accounts'
import type { Run } from './api/runs'
import type { Schedule } from './api/schedules'
import { createItems } from './items'
import { createProjects } from './projects'
import { starterName } from './writeTarget'

type Dependencies = {
  /** How long new and changed items of projects wait for their review. */
  reviewMs: number
  /** Sends the e-mail that confirms an account. */
  sendCode: (account: Account) => void
}
export type ServiceStores = ReturnType<typeof createServiceStores>

/** What the service knows. */
export const createServiceStores = ({ reviewMs, sendCode }: Dependencies) => {
  const accounts = createAccounts({ sendCode })
  const projects = createProjects()

  const signUp = (email: string, fields?: Partial<Account>) => {
    const account = accounts.create(email, fields)
    return { account, project: projects.create(account, starterName(account.email)) }
  }
  const deleteAccount = (account: Account) => {
    accounts.remove(account)
    for (const project of projects.list(account)) {
      if (project.owner === account.email) projects.remove(project)
    }
  }
  return {
    accounts,
    projects,
    items: createItems({ reviewMs }),
    runs: new Map<string, Run>(),
    schedules: new Map<string, Schedule>(),
    signUp,
    deleteAccount,
  }
}
