import { IPC } from '../../shared/ipc'
import type { startVelmoService } from '../velmoService/velmoService'
import type { Ask } from './createAsking'
import { emailOf, type Person } from './people'
import type { Desktop } from './startDesktop'

export type Chat = { id: string; mark: string }
/** A stay of somebody at the program. */
export type Visit = { person: Person; chats: Chat[] }

type Dependencies = {
  desktop: Pick<Desktop, 'ask' | 'signInOnSite'>
  service: Pick<Awaited<ReturnType<typeof startVelmoService>>, 'address'>
  ask: Ask
  note: (what: string) => void
}

/** Lets people come to the program and go, one after another. */
export const createVisits = ({ desktop, service, ask, note }: Dependencies) => {
  let visit: Visit | null = null
  /** Who has asked to be signed out, until they are. */
  let leaving: Person | null = null

  const begin = (person: Person) => {
    visit = { person, chats: [] }
    // A page does so for whoever comes.
    void ask(IPC.Conversations.List)
    return visit
  }
  return {
    visit: () => visit,
    begin,
    signIn: async (person: Person) => {
      note(`${person} comes`)
      if (person === 'all') {
        await desktop.ask(IPC.Settings.Set, { provider: 'openai', apiKey: 'own-key' })
      } else {
        const answer = desktop.ask(IPC.Auth.SignIn, { signUp: false })
        await desktop.signInOnSite(service.address, emailOf(person))
        await answer
      }
      return begin(person)
    },
    signOut: async () => {
      if (!visit || leaving) return
      leaving = visit.person
      visit = null
      note(`${leaving} goes`)
      if (leaving === 'all') await desktop.ask(IPC.Settings.Set, { provider: 'velmolink' })
      else await desktop.ask(IPC.Auth.SignOut)
      note(`${leaving} has gone`)
      leaving = null
    },
    /** To be called when the program has signed its user out by itself. */
    end: () => {
      if (!visit || visit.person === 'all') return
      note(`${visit.person} is signed out`)
      visit = null
    },
    isLeaving: () => leaving !== null,
    /** For whom the agent may work now. */
    present: () => visit?.person ?? leaving,
  }
}
