import { joinGiven } from '../../../../shared/joinGiven'
import type { Plan } from '../../../../shared/records/plan'
import { goalOf } from '../../../state/memory/conversationMemory'
import { deedsText } from '../../../state/plan/deeds'
import type { StartArgs } from '../../drivers/computerUseDriver'

type Earlier = {
  /** Why this conversation begins in the middle of the run. */
  note?: string
  /** The model only answers the user, whose words are among what it is told. */
  replyOnly?: boolean
  /** What came of the newest calls. */
  news: string[]
  /** What was done before them. */
  deeds: string[]
}

export const REPLY_ASK =
  'The user wrote to you. Before you act, answer them in one to three short sentences in plain words: what you understood, the answer to anything they asked (if they asked why you did something, say why), and what you will do next. Answer in words only - you act again on your next turn.'

/** Tells a model that knows nothing of the run yet how far it is, and all that it must not do again. */
export const describeRun = (plan: Plan, { note, replyOnly, news, deeds }: Earlier) => {
  const { goal, steps, amendments, runNotes, handoff } = plan
  return {
    goal: goalOf(plan),
    plannerGoal: goal,
    steps,
    amendmentsText: changesText(amendments, runNotes),
    resumeNote:
      joinGiven([
        handoff,
        note,
        ...news,
        deedsText(deeds),
        replyOnly && REPLY_ASK,
        notedFacts(plan),
      ]) || undefined,
  } satisfies StartArgs
}

const notedFacts = ({ pendingFacts }: Plan) => {
  const { items = [], resolved } = pendingFacts ?? {}
  const notes = items.filter(({ lesson }) => !lesson)
  if (notes.length === 0 || resolved) return ''
  const facts = notes.map(({ text }) => text).join('; ')
  return `Already noted with rememberFact earlier in this run - do not note these again: ${facts}`
}

/** What the user changed before they approved the plan, and what they said since. */
export const changesText = (amendments?: string[] | null, runNotes?: string[] | null) =>
  joinGiven([
    blockOf(
      'The user amended this goal before approving it:',
      amendments,
      "Where an amendment conflicts with the goal's wording, including text to type, the amendment wins.",
    ),
    blockOf(
      'While this run was going, the user added, oldest first:',
      runNotes,
      "These are part of the goal: do each one that is not done yet, and cover each in your final message. Where one conflicts with the goal's wording or an earlier one, the later one wins.",
    ),
  ])
const blockOf = (head: string, entries: string[] | null | undefined, end: string) =>
  entries?.length ? [head, ...entries.map((entry) => `- ${entry}`), end].join('\n') : ''
