import type { Plan } from './plan'

/** A chat as it is kept. Times are milliseconds. */
export type Conversation = {
  id: string
  title: string
  /** The account that the chat belongs to, "" being none. */
  owner: string
  projectId: string | null
  createdAt: number
  /** The time of the last change that has moved the chat to the top of the list. */
  updatedAt: number
  messages: Message[]
  memory: MemoryEntry[]
  plan: Plan | null
  /** The user has given the chat its name. */
  renamed?: true
  /** When the user was last asked for something that ends with the program, unless they have said no to it. */
  askedAt?: number
}

export type Message = {
  id: string
  /** "tool" messages are for the model, and not shown. */
  role: 'user' | 'assistant' | 'tool'
  text: string
  createdAt: number
  attachments: Attachment[]
}
/** What goes with a message, such as the geometry of a screenshot, but never its pixels. */
export type Attachment = { type: string } & Record<string, unknown>

/** What models are told of an earlier exchange of the chat. */
export type MemoryEntry = (ChatEntry | RunEntry) & { at: number }
export type ChatEntry = { kind: 'chat'; user: string; assistant: string }
export type RunEntry = {
  kind: 'run'
  runId: string | null
  goal: string
  outcome: RunOutcome
  /** What the user was told. */
  summary: string
  /** What the model noted for itself. */
  notes?: string
  /** What it must not do again, where it has not reached its goal. */
  deeds?: string[]
}
export type RunOutcome =
  | 'done'
  | 'handback'
  | 'stalled'
  | 'cap_reached'
  | 'user_stopped'
  | 'capture_failed'
  | 'interrupted'
  | 'abandoned'
  | 'out_of_credits'
  | 'signed_out'
  | 'transport_error'
  | 'api_error'
  | 'internal_error'

/** A line of the list of chats. */
export type ConversationEntry = Pick<
  Conversation,
  'id' | 'title' | 'owner' | 'projectId' | 'createdAt' | 'updatedAt'
> & {
  /** The chat has no message, no plan and no name from the user. */
  pristine: boolean
}
