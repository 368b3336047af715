import { parse } from 'node:path'
import { asRecord } from '../../../shared/isRecord'
import { beginningOf, oneLine } from '../../../shared/oneLine'
import type { Conversation, ConversationEntry, Message } from '../../../shared/records/conversation'
import type { Plan, StepActivity } from '../../../shared/records/plan'

const MAX_TITLE_CHARS = 60
export const UNTITLED = 'Untitled'

export const isConversationId = (id: string) => /^conv_[0-9a-f]{16}$/.test(id)

/** Whether a file beside the index is a chat, by its name. */
export const isChatFile = (name: string) => {
  const { name: id, ext } = parse(name)
  return ext === '.json' && isConversationId(id)
}

/** A damaged file can hold other JSON, which would pass for a chat that nobody has used yet. */
export const isConversation = (content: unknown): content is Conversation => {
  const { id, title } = asRecord(content)
  return typeof (id ?? title) === 'string'
}

/** A title as it is kept: on one line, short, and never empty. */
export const sanitizeTitle = (title?: string | null) => {
  const clean = oneLine(title)
  if (!clean) return UNTITLED
  return clean.length > MAX_TITLE_CHARS ? `${beginningOf(clean, MAX_TITLE_CHARS)}…` : clean
}

/** Nobody has used the chat yet, so it may be reused or deleted unasked. */
export const isPristine = ({
  messages,
  plan,
  renamed,
}: Partial<Pick<Conversation, 'messages' | 'plan' | 'renamed'>>) =>
  !messages?.length && !plan && !renamed

/** The chat's run, if it had one, is over and reported, or was never begun. */
export const isSettled = ({ plan }: Pick<Conversation, 'plan'>) =>
  !plan?.warehouse ||
  Boolean(plan.warehouse.reportedAt) ||
  (plan.status === 'declined' && !plan.approved)

export const entryOf = (conversation: Conversation): ConversationEntry => {
  const { id, title, owner, projectId, createdAt, updatedAt } = conversation
  const pristine = isPristine(conversation)
  return { id, title, owner, projectId, createdAt, updatedAt, pristine }
}

/** Adds what earlier versions left out of a chat. What other versions have added stays in it. */
export const completeConversation = (conversation: Conversation) => {
  conversation.owner ??= ''
  conversation.projectId ??= null
  conversation.messages ??= []
  conversation.messages.forEach(completeMessage)
  conversation.memory ??= []
  conversation.plan ??= null
  if (conversation.plan) completePlan(conversation.plan, conversation.id)
  return conversation
}
const completeMessage = (message: Message) => {
  message.role ??= 'assistant'
  message.text ??= ''
  message.attachments ??= []
}
const completePlan = (plan: Plan, conversationId: string) => {
  // No other chat has it, and each chat has one plan.
  plan.runId ||= conversationId
  plan.amendments ??= []
  plan.warehouse ??= null
  plan.steps ??= []
  plan.skills ??= []
  plan.listedSkills ??= []
  plan.skillQuery ??= null
  plan.category ??= null
  plan.summary ??= null
  plan.launch ??= null
  plan.firstStepIsLaunch ??= false
  plan.currentIndex ??= 0
  plan.replans ??= 0
  plan.approved ??= false
  for (const step of plan.steps) {
    step.activities ??= []
    step.activities.forEach(completeLine)
  }
}

/** In earlier versions only the words of a line told whether it is a deed, and which skill was loaded. */
const completeLine = (line: StepActivity) => {
  if (line.isDeed !== undefined) return
  const { kind, status, label } = line
  line.isDeed = kind !== 'reason' && status === 'done' && EARLIER_DEED.test(label)
  const [, skill] = EARLIER_SKILL.exec(label) ?? []
  if (skill) line.skill = skill
}
const EARLIER_DEED = /^(API|MCP) · |^You (did it|answered|signed in)\b/
const EARLIER_SKILL = /^Loaded project skill: (.+)$/s
