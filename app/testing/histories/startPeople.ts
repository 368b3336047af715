import { setImmediate, setTimeout as sleep } from 'node:timers/promises'
import { IPC, type RequestChannel } from '../../shared/ipc'
import { type AgentStep, type AgentStepResult, isPending } from '../../shared/records/agentStep'
import type { ScheduleFire } from '../../shared/records/schedule'
import type { startVelmoService } from '../velmoService/velmoService'
import { type Asked, type Chat, createActs, type Visit } from './createActs'
import { createEvents } from './createEvents'
import { createTyping } from './createTyping'
import { emailOf, markOf, ownersIn, PEOPLE, type Person, personOf } from './people'
import type { Random } from './random'
import type { Desktop } from './startDesktop'

const VISITS = 2
const MOST_CARDS = 5
const OFTEN = ['write', 'write here', 'take over', 'sign out'] as const

type Asking = Omit<AgentStep, 'conversationId'>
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
  let visit: Visit | null = null
  /** The people whose chats were listed. */
  const listed = new Set<Person>()
  /** Who has asked to be signed out, until they are. */
  let leaving: Person | null = null
  /** The page that is open now. What another one has asked for is answered to nobody. */
  let page = {}
  /** The goals of which the page tells, up to their ends. */
  let pursued = 0
  const asked: Asked[] = []
  const unanswered = new Set<Promise<unknown>>()

  /** What the window shows now. */
  const see = (where: string, what: unknown) => {
    const strangers = ownersIn(what).filter((owner) => visit && owner !== visit.person)
    if (strangers.length > 0) {
      onProblem(`${visit?.person} sees in ${where}: ${JSON.stringify(what).slice(0, 1000)}`)
    }
  }
  const ask = async <Argument, Answer>(
    channel: RequestChannel<Argument, Answer>,
    ...[argument]: Argument extends void ? [] : [Argument]
  ) => {
    const during = visit
    asked.push([channel, argument])
    if (String(channel) === IPC.Conversations.List) listed.add(owner())
    const answered = desktop.ask(channel, argument) as Promise<Answer>
    unanswered.add(answered)
    try {
      const answer = await answered
      // The page shows nobody what somebody else has asked for.
      if (during === visit) see(channel, answer)
      return answer
    } catch (error) {
      note(`${channel} failed: ${error}`)
      return null
    } finally {
      unanswered.delete(answered)
    }
  }

  /** People do one thing after another, and nothing in the middle of what the program does in one go. */
  let lastDeed: Promise<unknown> = Promise.resolve()
  const byHand = <Result>(deed: () => Result | Promise<Result>) => {
    const done = lastDeed.then(() => setImmediate()).then(deed)
    lastDeed = done.catch(() => {})
    return done
  }

  const beginVisit = (person: Person) => {
    visit = { person, chats: [] }
    // A page does so for whoever comes.
    void ask(IPC.Conversations.List)
    return visit
  }
  const signIn = async (person: Person) => {
    note(`${person} comes`)
    if (person === 'all') {
      await desktop.ask(IPC.Settings.Set, { provider: 'openai', apiKey: 'own-key' })
    } else {
      const answer = desktop.ask(IPC.Auth.SignIn, { signUp: false })
      await desktop.signInOnSite(service.address, emailOf(person))
      await answer
    }
    return beginVisit(person)
  }
  const signOut = async () => {
    if (!visit || leaving) return
    leaving = visit.person
    visit = null
    note(`${leaving} goes`)
    if (leaving === 'all') await desktop.ask(IPC.Settings.Set, { provider: 'velmolink' })
    else await desktop.ask(IPC.Auth.SignOut)
    note(`${leaving} has gone`)
    leaving = null
  }
  const leave = async () => {
    await byHand(signOut)
    while (leaving) await sleep(100)
  }

  const openChat = async (projectId?: string | null) => {
    const present = visit
    const created = await ask(IPC.Conversations.Create, { draftIds: [], projectId })
    if (!created) return null
    const chat = { id: created.id, mark: markOf(personOf(created.owner)) }
    present?.chats.push(chat)
    return chat
  }
  const newGoal = (mark: string) => ({
    userText: `Write it, and remember that I like ${mark}`,
    // The run begins while its user may have gone on to something else.
    autonomous: random.below(2) === 0,
  })
  /** Gives a goal, and answers its cards up to its end. */
  const pursue = async ({ id, mark }: Chat, first: Asking = newGoal(mark)) => {
    const present = visit
    const openPage = page
    const step = async (more: Asking) => {
      note(`step ${JSON.stringify(more)}`)
      const result = await ask(IPC.Agent.Step, { conversationId: id, ...more })
      note(`answer ${JSON.stringify(result)}`)
      return page === openPage ? result : null
    }
    pursued++
    try {
      let result = await step(first)
      for (let cards = 0; cards < MOST_CARDS && result && isPending(result); cards++) {
        await byHand(() => sleep(300))
        if (visit !== present || page !== openPage) return
        result = await step(answerTo(result, mark, random))
      }
    } finally {
      if (page === openPage) pursued--
    }
  }
  /** The page does this by itself. */
  const runDueTask = async (fire: ScheduleFire) => {
    const { scheduledTaskId, fireNonce, qualifiedName, projectId } = fire
    const decline = { scheduledTaskId, fireNonce, accepted: false, reason: 'busy' } as const
    if (pursued > 0) return ask(IPC.Schedule.FireAck, decline)
    if (typing.isWriting()) return ask(IPC.Schedule.FireAck, { ...decline, isWriting: true })
    const chat = await openChat(projectId)
    if (!chat) return
    const userText = `Run my saved task "${qualifiedName}" ${chat.mark}.`
    await pursue(chat, { userText, autonomous: true, scheduledTaskId, fireNonce })
  }
  /** A new page shows what the one before has left, and asks again about a plan. */
  const answerOldCard = async () => {
    const [newest] = (await ask(IPC.Conversations.List)) ?? []
    const chat = newest && (await ask(IPC.Conversations.Get, { conversationId: newest.id }))
    if (chat?.plan?.status !== 'awaiting_approval') return
    await pursue({ id: chat.id, mark: markOf(personOf(chat.owner)) }, { approvePlan: true })
  }
  const losePage = async () => {
    page = {}
    pursued = 0
    typing.forget()
    desktop.crashPage()
    await sleep(2000)
    await answerOldCard()
  }
  const stay = async (present: Visit) => {
    for (let goals = 1 + random.below(2); goals > 0 && visit === present; goals--) {
      const chat = await byHand(openChat)
      if (chat && visit === present) await pursue(chat)
    }
  }

  const typing = createTyping({ random, desktop, note, onProblem })
  const acts = createActs({
    random,
    desktop,
    ask,
    asked,
    visit: () => visit,
    openChat,
    pursue,
    signOut,
    write: typing.write,
    startAgain,
    note,
  })
  const events = createEvents({
    random,
    desktop,
    service,
    losePage,
    findAccount: () => service.accounts.find(visit && emailOf(visit.person)),
  })
  type Act = keyof typeof acts | keyof typeof events
  const isEvent = (name: string): name is keyof typeof events => Object.hasOwn(events, name)
  const names = [...Object.keys(acts), ...Object.keys(events)] as Act[]

  return {
    /** What people do most is in here more than once. */
    acts: [...names, ...OFTEN, ...OFTEN, ...OFTEN],
    act: (name: Act) => void (isEvent(name) ? events[name]() : byHand(() => acts[name]())),
    /** Hears what the program tells its window by itself. */
    hear: (channel: string, payload: unknown) => {
      const email = channel === IPC.Events.AuthState && (payload as { email: string }).email
      if (visit && visit.person !== 'all' && email === '') {
        note(`${visit.person} is signed out`)
        visit = null
      }
      see(channel, payload)
      if (channel === IPC.Events.ScheduleFire) void runDueTask(payload as ScheduleFire)
    },
    listed,
    /** For whom the agent may work now. */
    present: () => visit?.person ?? leaving,
    /** Settles once the last one has gone. */
    live: async () => {
      const signedIn = personOf((await ask(IPC.Settings.Get))?.velmoAccountEmail)
      if (signedIn !== 'all') {
        const present = beginVisit(signedIn)
        await answerOldCard()
        await stay(present)
        await leave()
      }
      for (let visits = 0; visits < VISITS; visits++) {
        await stay(await signIn(random.pick(PEOPLE)))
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

const answerTo = (result: AgentStepResult, mark: string, random: Random): Asking => {
  const choice = random.below(6)
  if ('kind' in result && result.kind === 'needsPlanApproval') {
    if (choice === 1) return { revisePlan: `Add more ${mark}` }
    return choice > 0 ? { approvePlan: true } : { declinePlan: true }
  }
  if (choice === 1) return { approveAutomation: true, userNote: `More ${mark}` }
  if (choice === 0) return { declineAutomation: true }
  // Without computer use, the page says what its user has allowed.
  const held = 'actions' in result ? result.actions : []
  return { approveAutomation: true, ...(held.length > 0 && { approvedActions: held }) }
}
