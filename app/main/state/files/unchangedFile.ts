import { stat } from 'node:fs/promises'

/**
 * What a file held when it was last read or written, for as long as nobody changes it. Those who get the content must
 * leave it as it is.
 */
export const createUnchangedFile = <Content>(path: string) => {
  let known: { content: Content; mark: string } | null = null

  return {
    read: async (readNow: () => Promise<Content>) => {
      // Looked up first: what is written in between counts as a change.
      const mark = await markOf(path)
      if (known?.mark !== mark) known = null
      if (known) return known.content
      const content = await readNow()
      if (mark) known = { content, mark }
      return content
    },
    /** Takes what was just written, while nobody else may write. */
    wrote: async (content: Content) => {
      const mark = await markOf(path)
      known = mark ? { content, mark } : null
    },
  }
}

/** A save makes a new file, and an editor changes at least the time. Empty when there is no file. */
const markOf = async (path: string) => {
  const found = await stat(path, { bigint: true }).catch(() => null)
  return found ? [found.ino, found.size, found.mtimeNs, found.ctimeNs].join() : ''
}
