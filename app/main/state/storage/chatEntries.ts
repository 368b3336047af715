import { existsSync } from 'node:fs'
import { readdir, stat } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { ConversationEntry } from '../../../shared/records/conversation'
import type { Debug } from '../debugLog'
import { readJson } from '../files/jsonFiles'
import { entryOf, isChatFile, isConversation } from './conversationRules'

type Dependencies = { conversationsDir: string; debug?: Debug }

/** Reads in the chats themselves what the list shows of them. */
export const createChatEntries = ({ conversationsDir, debug }: Dependencies) => {
  const pathOf = (id: string) => join(conversationsDir, `${id}.json`)

  /** Null for a damaged chat too, so that the others are still listed. */
  const readEntry = async (id: string): Promise<ConversationEntry | null> => {
    const content = await readJson<unknown>(pathOf(id), null).catch(() => null)
    if (isConversation(content)) return { ...entryOf(content), id }
    debug?.('state.chatUnreadable', { id })
    return null
  }
  return {
    /** The ids of all chats. */
    findAll: async () => {
      // They may be asked for before anything has made the folder.
      const names = existsSync(conversationsDir) ? await readdir(conversationsDir) : []
      return names.filter(isChatFile).map((name) => basename(name, '.json'))
    },
    /** The chats that were written since then. */
    findSaved: async (ids: string[], since: number) => {
      const files = await Promise.all(ids.map((id) => stat(pathOf(id)).catch(() => null)))
      return ids.filter((_, at) => (files[at]?.mtimeMs ?? 0) > since)
    },
    /** The oldest first. */
    read: async (ids: string[]) => {
      const entries: ConversationEntry[] = []
      for (const id of ids) {
        const entry = await readEntry(id)
        if (entry) entries.push(entry)
      }
      return entries.sort((a, b) => a.createdAt - b.createdAt)
    },
  }
}
