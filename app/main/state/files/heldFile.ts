import { readBytesSync, removeFile, removeFileSync } from './filesInUse'
import { expectFolderOf, readText, toJson, writeInOrder, writeTextAtomicSync } from './jsonFiles'

/** What a file holds, undecoded, since some have many megabytes. Null stands for no file. */
type Content = Buffer | null

/**
 * A file of the program's own. While it is held, as during a run, what somebody else writes into it counts for nothing: a
 * page may have the agent do so with a text editor.
 */
export const createHeldFile = (path: string) => {
  /** What the file would hold if only the program wrote into it. */
  let held: { content: Content } | null = null
  /** What is on its way to the disk. */
  let writing: { content: Content } | null = null
  const readNow = (): Content => {
    expectFolderOf(path)
    return readBytesSync(path)
  }

  return {
    read: async () => (held ? (held.content?.toString() ?? null) : readText(path)),
    write: async (json: unknown) => {
      const before = held
      const written = { content: Buffer.from(toJson(json)) }
      writing = written
      if (held) held = written
      try {
        await writeInOrder(path, written.content)
      } catch (error) {
        if (held === written) held = before ?? { content: readNow() }
        throw error
      } finally {
        if (writing === written) writing = null
      }
    },
    remove: async () => {
      if (held) held = { content: null }
      await removeFile(path)
    },
    hold: () => {
      held ??= writing ?? { content: readNow() }
    },
    /** Undoes what somebody else has written since. */
    letGo: () => {
      if (!held) return
      const { content } = held
      held = null
      const found = readNow()
      if (content === null ? found === null : found?.equals(content)) return
      if (content === null) removeFileSync(path)
      else writeTextAtomicSync(path, content)
    },
  }
}
