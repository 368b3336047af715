import { setImmediate, setTimeout as sleep } from 'node:timers/promises'
import { IPC } from '../../shared/ipc'
import type { ScheduleFire } from '../../shared/records/schedule'
import type { startVelmoService } from '../velmoService/velmoService'
import { createActs } from './createActs'
import { createAsking } from './createAsking'
import { createEvents } from './createEvents'
import { createGoals } from './createGoals'
import { createTyping } from './createTyping'
import { createVisits, type Visit } from './createVisits'
import { emailOf, PEOPLE, type Person, personOf } from './people'
import type { Random } from './random'
import type { Desktop } from './startDesktop'

const VISITS = 2
const OFTEN = ['write', 'write here', 'take over', 'sign out'] as const

type Dependencies = {
  random: Random
  desktop: Desktop
  service: Awaited<ReturnType<typeof startVelmoService>>
  note: (what: string) => void
  onProblem: (problem: string) => void
  /** Whose chats the program shows. */
  owner: () => Person
  /** Somebody starts a second copy of the program. */
  startAgain: () => void
}

/**
 * People who use the program one after another. Each gives it goals and answers its cards. What else they do, at any
 * moment, is in `createActs`.
 */
export const startPeople = ({
  random,
  desktop,
  service,
  note,
  onProblem,
  owner,
  startAgain,
}: Dependencies) => {
  /** People do one thing after another, and nothing in the middle of what the program does in one go. */
  let lastDeed: Promise<unknown> = Promise.resolve()
  const byHand = <Result>(deed: () => Result | Promise<Result>) => {
    const done = lastDeed.then(() => setImmediate()).then(deed)
    lastDeed = done.catch(() => {})
    return done
  }

  const visit = (): Visit | null => visits.visit()
  const { ask, see, asked, unanswered, listed } = createAsking({
    desktop,
    visit,
    owner,
    note,
    onProblem,
  })
  const visits = createVisits({ desktop, service, ask, note })
  const typing = createTyping({ random, desktop, note, onProblem })
  const goals = createGoals({ random, desktop, ask, visit, typing, byHand, note })
  const acts = createActs({
    random,
    desktop,
    ask,
    asked,
    visit,
    openChat: goals.openChat,
    pursue: goals.pursue,
    signOut: visits.signOut,
    write: typing.write,
    startAgain,
    note,
  })
  const events = createEvents({
    random,
    desktop,
    service,
    losePage: goals.losePage,
    findAccount: () => {
      const present = visit()
      return service.accounts.find(present && emailOf(present.person))
    },
  })
  type Act = keyof typeof acts | keyof typeof events
  const isEvent = (name: string): name is keyof typeof events => Object.hasOwn(events, name)
  const names = [...Object.keys(acts), ...Object.keys(events)] as Act[]

  const stay = async (present: Visit) => {
    for (let left = 1 + random.below(2); left > 0 && visit() === present; left--) {
      const chat = await byHand(goals.openChat)
      if (chat && visit() === present) await goals.pursue(chat)
    }
  }
  const leave = async () => {
    await byHand(visits.signOut)
    while (visits.isLeaving()) await sleep(100)
  }

  return {
    /** What people do most is in here more than once. */
    acts: [...names, ...OFTEN, ...OFTEN, ...OFTEN],
    act: (name: Act) => void (isEvent(name) ? events[name]() : byHand(() => acts[name]())),
    /** Hears what the program tells its window by itself. */
    hear: (channel: string, payload: unknown) => {
      const isSignedOut =
        channel === IPC.Events.AuthState && (payload as { email: string }).email === ''
      if (isSignedOut) visits.end()
      see(channel, payload)
      if (channel === IPC.Events.ScheduleFire) void goals.runDueTask(payload as ScheduleFire)
    },
    listed,
    present: visits.present,
    /** Settles once the last one has gone. */
    live: async () => {
      const signedIn = personOf((await ask(IPC.Settings.Get))?.velmoAccountEmail)
      if (signedIn !== 'all') {
        const present = visits.begin(signedIn)
        await goals.answerOldCard()
        await stay(present)
        await leave()
      }
      for (let count = 0; count < VISITS; count++) {
        await stay(await visits.signIn(random.pick(PEOPLE)))
        await leave()
      }
      do {
        await byHand(acts.stop)
        await Promise.allSettled([lastDeed, ...unanswered])
        await sleep(3000)
        // A page that has opened since may have gone on with a plan that waited.
      } while (unanswered.size > 0)
    },
  }
}
