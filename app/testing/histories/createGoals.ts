import { setTimeout as sleep } from 'node:timers/promises'
import { IPC } from '../../shared/ipc'
import { type AgentStep, type AgentStepResult, isPending } from '../../shared/records/agentStep'
import type { ScheduleFire } from '../../shared/records/schedule'
import type { Ask } from './createAsking'
import type { createTyping } from './createTyping'
import type { Chat, Visit } from './createVisits'
import { markOf, personOf } from './people'
import type { Random } from './random'
import type { Desktop } from './startDesktop'

const MOST_CARDS = 5

type Asking = Omit<AgentStep, 'conversationId'>
type Dependencies = {
  random: Random
  desktop: Pick<Desktop, 'crashPage'>
  ask: Ask
  visit: () => Visit | null
  typing: Pick<ReturnType<typeof createTyping>, 'isWriting' | 'forget'>
  /** Does something once its user has done what they do now. */
  byHand: (deed: () => Promise<unknown>) => Promise<unknown>
  note: (what: string) => void
}

/** Gives the program goals, as its page does for its user and for due tasks, and answers the cards. */
export const createGoals = ({
  random,
  desktop,
  ask,
  visit,
  typing,
  byHand,
  note,
}: Dependencies) => {
  /** The page that is open now. What another one has asked for is answered to nobody. */
  let page = {}
  /** The goals of which the page tells, up to their ends. */
  let pursued = 0

  const openChat = async (projectId?: string | null) => {
    const present = visit()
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
    const present = visit()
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
        if (visit() !== present || page !== openPage) return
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
  return { openChat, pursue, runDueTask, answerOldCard, losePage }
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
