import { joinGiven } from '../../shared/joinGiven'
import type { Draft, PageState } from '../pageState'

type Drafts = Pick<PageState, 'drafts'>

/** Whether something is written in the message field of a chat, and not sent. */
export const hasDraft = ({ drafts }: Drafts, conversationId: string) =>
  Boolean(drafts.value[conversationId]?.text.trim())

/** Replaces what the message field of a chat holds. Without a draft the field is empty. */
export const setDraft = ({ drafts }: Drafts, conversationId = '', draft: Draft = { text: '' }) => {
  const { [conversationId]: _, ...others } = drafts.value
  drafts.value = draft.text ? { ...others, [conversationId]: draft } : others
}

/** Puts words that have reached nobody into the field again, before what the user has written meanwhile. */
export const putBack = (state: Drafts, conversationId: string | undefined, text: string) => {
  const written = state.drafts.value[conversationId ?? '']?.text
  setDraft(state, conversationId, { text: joinGiven([text, written]) })
}

/** Puts a goal that came to nothing into the field again, unless the user has written something else meanwhile. */
export const offerAgain = (
  state: Drafts,
  conversationId: string,
  text: string,
  taskId?: string,
) => {
  if (state.drafts.value[conversationId]) return
  setDraft(state, conversationId, { text, ...(taskId && { task: { taskId, text } }) })
}

/** Gives the chat that has opened what the user wrote before it was there, after what its own field held. */
export const takeFirstWords = (state: Drafts, conversationId: string | undefined) => {
  const first = state.drafts.value['']
  if (!first || !conversationId) return
  setDraft(state, '')
  const held = state.drafts.value[conversationId]?.text
  setDraft(state, conversationId, { text: joinGiven([held, first.text]) })
}
