import { setTimeout as sleep } from 'node:timers/promises'
import { IPC, type RequestChannel } from '../../shared/ipc'
import { todoDraft } from '../openConnectors'
import type { Ask, Asked } from './createAsking'
import type { Chat, Visit } from './createVisits'
import type { Random } from './random'
import type { Desktop } from './startDesktop'

type Dependencies = {
  random: Random
  desktop: Desktop
  ask: Ask
  /** All that was asked so far. */
  asked: Asked[]
  visit: () => Visit | null
  openChat: () => Promise<Chat | null>
  /** Gives a goal in a chat, and answers its cards. */
  pursue: (chat: Chat) => Promise<unknown>
  signOut: () => Promise<void>
  write: (title: string, text: string) => Promise<void>
  /** Starts a second copy of the program. */
  startAgain: () => void
  note: (what: string) => void
}

/** What people do at any moment, beside giving the program goals. */
export const createActs = ({
  random,
  desktop,
  ask,
  asked,
  visit,
  openChat,
  pursue,
  signOut,
  write,
  startAgain,
  note,
}: Dependencies) => {
  const repeat = ([channel, argument]: Asked = ['', null]) => {
    note(`once more ${channel} ${JSON.stringify(argument)}`)
    if (channel) void ask(channel as RequestChannel<unknown, unknown>, argument)
  }

  return {
    'take over': () => desktop.press('Notes'),
    'resume now': () => void ask(IPC.Turn.ResumeNow),
    stop: () => void ask(IPC.Tools.Stop),
    'stop, and write': async () => {
      void ask(IPC.Tools.Stop)
      await sleep(700)
      await write('Notes', 'dear anna')
    },
    'sign out': () => void signOut(),
    write: () => write('Notes', 'dear anna'),
    'write here': () => write('VelmoLink', 'and then'),
    'write to the run': () => {
      const chat = visit()?.chats.at(-1)
      if (chat) void ask(IPC.Agent.Note, { conversationId: chat.id, text: `more ${chat.mark}` })
    },
    'open another chat': async () => {
      const chat = visit() && (await openChat())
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
      const chat = visit()?.chats.at(-1)
      if (!chat) return
      void ask(IPC.Memory.CommitPending, { conversationId: chat.id, keepIds: ['pf_1', 'pf_2'] })
    },
    'start the program again': async () => {
      desktop.press('the icon of the program')
      await sleep(random.pick([1000, 10_000]))
      startAgain()
    },
    'schedule a task, and leave': async () => {
      const projects = (await ask(IPC.Projects.List))?.library ?? []
      const task = projects.flatMap(({ tasks }) => tasks)[0]
      if (!task) return
      const soon = new Date(Date.now() + 90_000)
      const [date, time] = soon.toLocaleString('sv').split(' ')
      const preset = { repeat: 'once', date, time: time?.slice(0, 5) } as const
      const saved = await ask(IPC.Schedule.Save, { taskId: task.id, preset })
      if (saved?.ok) await sleep(180_000)
    },
    'run a scheduled task now': async () => {
      const row = (await ask(IPC.Schedule.List))?.rows[0]
      if (row) void ask(IPC.Schedule.RunNow, { scheduledTaskId: row.id })
    },
    'add a connection': () =>
      void ask(IPC.Connectors.Save, { type: 'api', def: todoDraft, key: 'a-key' }),
    'remove a connection': async () => {
      const connection = (await ask(IPC.Connectors.List))?.connections[0]
      if (connection) void ask(IPC.Connectors.Remove, { id: connection.ref })
    },
    'press twice': () => repeat(asked.at(-1)),
    'press late': () => repeat(random.pick(asked)),
  }
}
