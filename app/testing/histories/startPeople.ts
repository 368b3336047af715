import { setImmediate, setTimeout as sleep } from 'node:timers/promises'
import { IPC, type RequestChannel } from '../../shared/ipc'
import { type AgentStep, type AgentStepResult, isPending } from '../../shared/records/agentStep'
import type { startVelmoService } from '../velmoService/velmoService'
import { emailOf, markOf, ownersIn, PEOPLE, type Person, personOf } from './people'
import type { Random } from './random'
import type { Desktop } from './startDesktop'

const VISITS = 2
const MOST_CARDS = 5
const LONGEST_PAUSE_MS = 4500
const OFTEN = ['write', 'write here', 'take over', 'sign out'] as const

type Chat = { id: string; mark: string }
/** A stay of somebody at the program. */
type Visit = { person: Person; chats: Chat[] }
type Asked = [channel: string, argument: unknown]
type Dependencies = {
  random: Random
  desktop: Desktop
  service: Awaited<ReturnType<typeof startVelmoService>>
  note: (what: string) => void
  onProblem: (problem: string) => void
}

/**
 * People who use the program one after another. Each gives it goals and answers its cards. What else they do, at any
 * moment, is in `acts`.
 */
export const startPeople = ({ random, desktop, service, note, onProblem }: Dependencies) => {
  let visit: Visit | null = null
  /** Who has asked to be signed out, until they are. */
  let leaving: Person | null = null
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

  /**
   * One does one thing after another, and nothing within a step that the program does in one go. What the program makes
   * of it comes when it comes.
   */
  let lastDeed: Promise<unknown> = Promise.resolve()
  const byHand = <Result>(deed: () => Result | Promise<Result>) => {
    const done = lastDeed.then(() => setImmediate()).then(deed)
    lastDeed = done.catch(() => {})
    return done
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
    visit = { person, chats: [] }
    return visit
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

  const openChat = async () => {
    const present = visit
    const created = await ask(IPC.Conversations.Create, { draftIds: [] })
    if (!created) return null
    const chat = { id: created.id, mark: markOf(personOf(created.owner)) }
    present?.chats.push(chat)
    return chat
  }
  /** Gives a goal, and answers its cards up to its end. */
  const pursue = async ({ id, mark }: Chat) => {
    const present = visit
    const step = async (more: Omit<AgentStep, 'conversationId'>) => {
      note(`step ${JSON.stringify(more)}`)
      const result = await ask(IPC.Agent.Step, { conversationId: id, ...more })
      note(`answer ${JSON.stringify(result)}`)
      return result
    }
    let result = await step({
      userText: `Write it, and remember that I like ${mark}`,
      // The run begins while its user may have gone on to something else.
      autonomous: random.below(2) === 0,
    })
    for (let cards = 0; cards < MOST_CARDS && result && isPending(result); cards++) {
      await byHand(() => sleep(300))
      if (visit !== present) return
      result = await step(answerTo(result, random))
    }
  }
  const stay = async (person: Person) => {
    const present = await signIn(person)
    for (let goals = 1 + random.below(2); goals > 0 && visit === present; goals--) {
      const chat = await byHand(openChat)
      if (chat && visit === present) await pursue(chat)
    }
  }

  /** No press does this: the page tells it by itself. */
  const tellOfWriting = (composing: boolean) => void desktop.ask(IPC.Turn.Compose, { composing })
  /** Types a text, with pauses, into a window. */
  const type = async (title: string, text: string) => {
    const pauseMs = random.pick([200, 1000, 3000])
    desktop.press(title)
    const before = desktop.textIn(title)
    let lastAt = Date.now()
    for (let length = 1; length <= text.length; length++) {
      // On a busy computer the pause was so long that the agent could take them for gone.
      if (Date.now() - lastAt > LONGEST_PAUSE_MS) return
      lastAt = Date.now()
      desktop.type(text.charAt(length - 1))
      if (desktop.textIn(title) !== before + text.slice(0, length)) {
        return onProblem(`a letter for ${title} went astray after "${text.slice(0, length - 1)}"`)
      }
      if (title === 'VelmoLink') tellOfWriting(true)
      await sleep(pauseMs)
    }
  }
  const write = async (title: string, text: string) => {
    note(`writes into ${title}`)
    await type(title, text)
    // The text is sent, or wiped out.
    if (title === 'VelmoLink') tellOfWriting(false)
  }
  const repeat = ([channel, argument]: Asked = ['', null]) => {
    note(`once more ${channel} ${JSON.stringify(argument)}`)
    if (channel) void ask(channel as RequestChannel<unknown, unknown>, argument)
  }

  const acts = {
    'take over': () => desktop.press('Notes'),
    'resume now': () => void ask(IPC.Turn.ResumeNow),
    stop: () => void ask(IPC.Tools.Stop),
    'sign out': () => void signOut(),
    'sign out elsewhere': () => {
      // Somebody withdraws the key of this computer on the service's site.
      const account = service.accounts.find(visit && emailOf(visit.person))
      if (account) service.accounts.keys.withdrawAll(account)
    },
    write: () => write('Notes', 'dear anna'),
    'write here': () => write('VelmoLink', 'and then'),
    'write to the run': () => {
      const chat = visit?.chats.at(-1)
      if (chat) void ask(IPC.Agent.Note, { conversationId: chat.id, text: `more ${chat.mark}` })
    },
    'open another chat': async () => {
      const chat = visit && (await openChat())
      if (chat) void pursue(chat)
    },
    'choose a project': async () => {
      const [project] = (await ask(IPC.Projects.List))?.library ?? []
      if (project) void ask(IPC.Projects.SetCurrent, { projectId: project.id })
    },
    'change the provider': () => {
      const provider = random.pick(['openai', 'velmolink'] as const)
      void ask(IPC.Settings.Set, { provider, apiKey: provider === 'openai' ? 'own-key' : '' })
    },
    'look around': () => {
      const { Conversations, Memory, Credentials, Connectors, Projects, Schedule } = IPC
      const lists = [Conversations, Memory, Credentials, Connectors, Projects, Schedule]
      for (const { List } of lists) void ask(List as RequestChannel<void, unknown>)
    },
    'keep what a run has learnt': () => {
      const chat = visit?.chats.at(-1)
      if (!chat) return
      void ask(IPC.Memory.CommitPending, { conversationId: chat.id, keepIds: ['pf_1', 'pf_2'] })
    },
    'lock the keyring': desktop.lockKeyring,
    'press twice': () => repeat(asked.at(-1)),
    'press late': () => repeat(random.pick(asked)),
    'wait for a slow service': () => {
      const route = random.pick(['POST /v1/responses', 'GET /api/me', 'GET /api/projects/full'])
      setTimeout(service.disturb(route, 'late'), 5000)
    },
  }
  const names = Object.keys(acts) as (keyof typeof acts)[]

  return {
    /** What people do most is in here more than once. */
    acts: [...names, ...OFTEN, ...OFTEN, ...OFTEN],
    act: (name: keyof typeof acts) => void byHand(() => acts[name]()),
    /** Hears what the program tells its window by itself. */
    hear: (channel: string, payload: unknown) => {
      const email = channel === IPC.Events.AuthState && (payload as { email: string }).email
      if (visit && visit.person !== 'all' && email === '') {
        note(`${visit.person} is signed out`)
        visit = null
      }
      see(channel, payload)
    },
    /** For whom the agent may work now. */
    present: () => visit?.person ?? leaving,
    /** Settles once the last one has gone. */
    live: async () => {
      for (let visits = 0; visits < VISITS; visits++) {
        await stay(random.pick(PEOPLE))
        await byHand(signOut)
        while (leaving) await sleep(100)
      }
      await byHand(acts.stop)
      await Promise.allSettled([lastDeed, ...unanswered])
      await sleep(3000)
    },
  }
}

const answerTo = (result: AgentStepResult, random: Random): Omit<AgentStep, 'conversationId'> => {
  const isYes = random.below(5) > 0
  if ('kind' in result && result.kind === 'needsPlanApproval') {
    return isYes ? { approvePlan: true } : { declinePlan: true }
  }
  return isYes ? { approveAutomation: true } : { declineAutomation: true }
}
