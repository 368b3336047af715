import { existsSync } from 'node:fs'
import { readdir, stat } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import { asRecord } from '../../../shared/isRecord'
import { createQueues } from '../../../shared/queues'
import type { Conversation, ConversationEntry } from '../../../shared/records/conversation'
import { type Debug, summarizeError } from '../debugLog'
import { removeFile } from '../files/filesInUse'
import { readJson, readText, writeJsonAtomic } from '../files/jsonFiles'
import { parseWhole } from '../files/keptCopies'
import { entryOf, isChatFile, isConversation } from './conversationRules'

export type IndexEntry = ConversationEntry & {
  /** When the chat's file was written, if a start of the program has since found no run in it to close or report. */
  settledAt?: number
}
type Index = { conversations: IndexEntry[] }
type Change = (entries: IndexEntry[]) => IndexEntry[]
type Dependencies = { conversationsDir: string; debug?: Debug }

/** How long a chat and the index take at most. */
const LONGEST_SAVE_MS = 10_000

const indexQueues = createQueues()

const isUsable = (content: unknown): content is Index => {
  const { conversations } = asRecord(content)
  return (
    Array.isArray(conversations) &&
    conversations.every((entry) => typeof asRecord(entry).id === 'string')
  )
}

/** Holds in one file what the list of chats shows. All of it also stands in the chats, so it can be rebuilt. */
export const createConversationIndex = ({ conversationsDir, debug }: Dependencies) => {
  const indexPath = join(conversationsDir, 'index.json')

  const readUsable = async () => {
    const text = await readText(indexPath)
    if (text === null) return null
    // The chats are more reliable than what is left of a damaged index, which may not say whose a chat is.
    return parseWhole({ path: indexPath, text, isUsable, debug })?.conversations ?? null
  }
  const updateIndex = (change: Change) =>
    indexQueues(indexPath, async () => {
      const conversations = change((await readUsable()) ?? (await rebuild()))
      await writeJsonAtomic(indexPath, { conversations }).catch(dropIndex)
      return conversations
    })
  /** The chat itself is saved by now. An old index would hide that, and a missing one is rebuilt from the chats. */
  const dropIndex = async (cause: unknown) => {
    debug?.('state.indexUnsaved', summarizeError(cause))
    await removeFile(indexPath).catch(() => {
      throw cause
    })
  }
  const readIndex = async () => {
    try {
      return await fitToChats((await readUsable()) ?? (await updateIndex((entries) => entries)))
    } catch (error) {
      debug?.('state.indexUnusable', summarizeError(error))
      return rebuild()
    }
  }

  let fitsChats = false
  /**
   * A crash can come between a chat and its entry, whether they are saved or deleted, and an older index can come back
   * from a backup beside newer chats. So each start looks once.
   */
  const fitToChats = async (entries: IndexEntry[]) => {
    if (fitsChats) return entries
    // A chat that cannot be read just now is not deleted, and reading all would take long.
    const present = await listChats()
    const listed = new Map(entries.map((entry) => [entry.id, entry]))
    const savedLast = await findSavedLast([...present])
    const isInDoubt = (id: string) => !listed.has(id) || savedLast.has(id)
    const read = await readEntries([...present].filter(isInDoubt))
    const found = new Map(read.map((entry) => [entry.id, entry]))
    const correct: Change = (all) => {
      // What was listed and is no more has been deleted meanwhile.
      const known = new Set([...listed.keys(), ...all.map(({ id }) => id)])
      const kept = all.filter(({ id }) => present.has(id) || !listed.has(id))
      const corrected = kept.map((entry) => {
        // One that was saved meanwhile keeps its own values.
        const isAsBefore = isDeepStrictEqual(entry, listed.get(entry.id))
        return isAsBefore ? { ...entry, ...found.get(entry.id) } : entry
      })
      return [...corrected, ...read.filter(({ id }) => !known.has(id))]
    }
    const isRight = isDeepStrictEqual(correct(entries), entries)
    const fitting = isRight ? entries : await updateIndex(correct)
    fitsChats = true
    return fitting
  }
  /** The chats that were written after the index, or so shortly before it that it was perhaps for another chat. */
  const findSavedLast = async (ids: string[]) => {
    const since = (await stat(indexPath)).mtimeMs - LONGEST_SAVE_MS
    const isSavedLast = async (id: string) => {
      const file = await stat(join(conversationsDir, `${id}.json`)).catch(() => null)
      return file !== null && file.mtimeMs > since
    }
    const found = await Promise.all(ids.map(isSavedLast))
    return new Set(ids.filter((_, at) => found[at]))
  }

  const rebuild = async () => {
    // The list may be asked for before anything has made the folder.
    if (!existsSync(conversationsDir)) return []
    const entries = await readEntries([...(await listChats())])
    if (entries.length > 0) debug?.('state.indexRebuilt', { chats: entries.length })
    return entries
  }
  const listChats = async () => {
    const names = await readdir(conversationsDir)
    return new Set(names.filter(isChatFile).map((name) => basename(name, '.json')))
  }
  /** What the list shows of these chats, the oldest first. */
  const readEntries = async (ids: string[]) => {
    const entries: IndexEntry[] = []
    for (const id of ids) {
      const conversation = await readChat(id)
      if (conversation) entries.push({ ...entryOf(conversation), id })
    }
    return entries.sort((a, b) => a.createdAt - b.createdAt)
  }
  /** Null for a damaged chat too, so that the others are still listed. */
  const readChat = async (id: string) => {
    const content = await readJson<unknown>(join(conversationsDir, `${id}.json`), null).catch(
      () => null,
    )
    if (isConversation(content)) return content
    debug?.('state.chatUnreadable', { id })
    return null
  }

  const upsertIndexEntry = (conversation: Conversation) =>
    updateIndex((entries) => {
      const entry = entryOf(conversation)
      const isKnown = entries.some(({ id }) => id === entry.id)
      if (!isKnown) return [...entries, entry]
      return entries.map((other) => (other.id === entry.id ? { ...other, ...entry } : other))
    })

  /**
   * Earlier versions wrote no `pristine`, and a crash between a chat's first message and the index leaves it
   * true, and the chat without its title: the list would take it for an unused one and delete it.
   */
  const correctPristine = async () => {
    const corrections: { id: string; from?: boolean; to: Partial<IndexEntry> }[] = []
    for (const { id, pristine: from } of await readIndex()) {
      if (from === false) continue
      const conversation = await readChat(id)
      const to = conversation ? { ...entryOf(conversation), id } : { pristine: false }
      if (to.pristine !== from) corrections.push({ id, from, to })
    }
    if (corrections.length === 0) return
    await updateIndex((entries) =>
      entries.map((entry) => {
        // An entry that was saved meanwhile keeps its own values.
        const correction = corrections.find(
          ({ id, from }) => id === entry.id && from === entry.pristine,
        )
        return { ...entry, ...correction?.to }
      }),
    )
  }

  return { indexPath, readIndex, updateIndex, upsertIndexEntry, correctPristine }
}
