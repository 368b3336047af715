import { asRecord } from '../../../shared/isRecord'
import type { Settings } from '../settings/settings'
import type { Storage } from './storage'

type Dependencies = {
  storage: Pick<Storage, 'ownerOf' | 'getConversation'>
  settings: Pick<Settings, 'accountOwner'>
}
export type OwnChats = ReturnType<typeof createOwnChats>

/**
 * Tells which chats may be used now: those of the account that is signed in, whichever provider its user has chosen by
 * now, and those that need no account.
 */
export const createOwnChats = ({ storage, settings }: Dependencies) => {
  /** To be asked about a chat that has been listed or read. */
  const isOwn = (conversationId: string) => {
    const owner = storage.ownerOf(conversationId)
    return !owner || owner === settings.accountOwner()
  }
  /**
   * Fails when a page asks for a chat of somebody else. Only a chat that nobody has listed or read has to be waited for,
   * so that a Stop does not overtake the goal that was sent before it.
   */
  const expectOwn = (argument: unknown): void | Promise<void> => {
    const { conversationId } = asRecord(argument)
    if (typeof conversationId !== 'string') return
    const check = () => {
      if (!isOwn(conversationId)) throw new Error('Conversation not found')
    }
    if (storage.ownerOf(conversationId) !== undefined) return check()
    // Whoever handles the request says what is wrong with a chat that is not there.
    return storage.getConversation(conversationId).then(check, () => {})
  }
  return { ownerOf: storage.ownerOf, isOwn, expectOwn }
}
