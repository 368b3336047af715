import type { Draft, PageState } from '../pageState'

type Drafts = Pick<PageState, 'drafts'>

/** Replaces what the message field of a chat holds. Without a draft it is empty. */
export const setDraft = ({ drafts }: Drafts, conversationId = '', draft: Draft = { text: '' }) => {
  const { [conversationId]: _, ...others } = drafts.value
  drafts.value = draft.text ? { ...others, [conversationId]: draft } : others
}

/** Puts words that nobody has got into the field again, before what the user has written meanwhile. */
export const putBack = (state: Drafts, conversationId: string | undefined, text: string) => {
  const written = state.drafts.value[conversationId ?? '']?.text
  const lines = [text, written].filter(Boolean)
  setDraft(state, conversationId, { text: lines.join('\n') })
}

/** The user may write as soon as the window is there. The first chat to open gets it. */
export const takeFirstWords = (state: Drafts, conversationId: string) => {
  const first = state.drafts.value['']
  if (!first) return
  setDraft(state, '')
  putBack(state, conversationId, first.text)
}
